/*
 * Maps layout names to functions that build a column array on each call. Most go through
 * `standardColumns`, where the string of names fixes the order and the override object adjusts
 * single properties. Only the production plan for the app is derived from a purchase layout
 * instead.
 */
import type { Layouts } from './column'
import {
  each,
  extension,
  initiallyHidden,
  formula,
  optionalRowNumber,
  prices,
  standardColumns,
  total,
} from './standard'
import { trade } from './trade'

/** The default columns of production and disassembly bills. */

const materials = { goodsNumber: { morenName: '物料编码' }, goodsName: { morenName: '物料名称' } }
/**
 * `standard` has no entry for this name, so title, width and input type must all come from here.
 */
const basicNumber2 = { morenName: '辅助单位数量', cellWidth: '180px', showType: 'input', ...total(0) } as const

export const production: Layouts = {
  // Takes over the purchase order columns, so changes there also reach this layout; only names
  // that start with `outer` drop out, such as `outerGoodsName`.
  生产计划单App: () => trade.采购订单列配置().filter(({ props }) => !props.startsWith('outer')),
  成品入库单: () =>
    standardColumns(
      `idx goodsNumber goodsName norms unit unitList numberShow salePriceShow allPriceShow remark ${extension} ${formula}`,
      { ...each('numberShow allPriceShow', total(0)), salePriceShow: { morenName: '单价' } },
    ),
  // The discount and tax columns keep `morenState: true`, but their `zidingyiState` and `isShow`
  // are both false.
  生产退料单列配置: () =>
    standardColumns(
      `idx goodsNumber goodsName norms unit numberShow salePriceShow ${prices} allPriceShow remark ${extension}`,
      {
        idx: { cellWidth: '80px' },
        ...materials,
        ...each('numberShow allPriceShow', total(0)),
        salePriceShow: { morenName: '单价' },
        ...each(prices, { ...initiallyHidden, isShow: false }),
      },
    ),
  领料明细: () =>
    standardColumns(
      `idx goodsNumber goodsName norms unit availableStock numberShow salePriceShow allPriceShow remark basicNumber2
      ${extension}`,
      {
        ...optionalRowNumber,
        ...materials,
        availableStock: { morenName: '可用库存', showType: 'input', ...total(0) },
        ...each('numberShow allPriceShow', total(0)),
        salePriceShow: { morenName: '单价' },
        basicNumber2,
      },
    ),
  // The `undefined` values take the input type away from price and amount, while `numberShow`
  // keeps the one from `standard`.
  生产成品明细: () =>
    standardColumns(
      `idx goodsNumber goodsName norms unit numberShow salePriceShow allPriceShow remark basicNumber2 ${extension}`,
      {
        ...optionalRowNumber,
        numberShow: total(0),
        salePriceShow: { morenName: '成本价', showType: undefined },
        allPriceShow: { showType: undefined, ...total(0) },
        basicNumber2,
      },
    ),
  拆装单拆前明细: () =>
    standardColumns(
      `idx unit norms pihao remark unitList goodsName numberShow goodsNumber allPriceShow costPriceShow ${extension}`,
      {
        ...optionalRowNumber,
        pihao: { morenName: '批号', cellWidth: '150px' },
        numberShow: total(0),
        allPriceShow: { showType: undefined, ...total(0) },
        costPriceShow: { morenName: '成本价' },
      },
    ),
  // Unlike in the layout before, `pihao` has `noModify` set, and the cost column is `costPrice`,
  // not `costPriceShow`.
  拆装单拆后明细: () =>
    standardColumns(
      `idx unit norms pihao remark unitList costPrice salePriceShow goodsName numberShow goodsNumber allPriceShow
      ${extension}`,
      {
        ...optionalRowNumber,
        pihao: { morenName: '批号', cellWidth: '150px', noModify: true },
        costPrice: { morenName: '成本价' },
        salePriceShow: { morenName: '单价', showType: undefined },
        ...each('numberShow allPriceShow', total(0)),
      },
    ),
}
