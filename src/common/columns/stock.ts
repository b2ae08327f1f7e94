/*
 * Builds the column arrays of stock bills on demand. Most layouts pass through `stockLines`, which
 * puts their own columns between a fixed block for the goods and the remark; `lossLines` and
 * `otherLines` serve pairs of bills that differ in a single entry or title. Within one override
 * object, a later entry for a column replaces the earlier one whole instead of adding to it.
 */
import type { Layouts } from './column'
import { each, extension, goods, outerCodes, standardColumns, total, type Overrides } from './standard'

/** The default columns of stock bills. */

/** The columns that describe the goods, then those that are specific to the layout, which all have the same width. */
function stockLines(cellWidth: string, specific: Overrides, overrides?: Overrides) {
  // The common width comes first, so that a `cellWidth` of the column itself would win over it.
  const specificColumns = Object.entries(specific).map(([props, column]) => [props, { cellWidth, ...column }])
  // The order of the keys in `specific` becomes the order of the columns, so moving a key in a
  // layout moves its column.
  return standardColumns(
    `idx goodsNumber goodsCode goodsName norms unit ${Object.keys(specific).join(' ')} remark ${extension}`,
    {
      goodsName: { cellWidth: '200px' },
      norms: { cellWidth: '80px' },
      unit: { cellWidth },
      remark: { cellWidth: '200px' },
      ...Object.fromEntries(specificColumns),
      ...overrides,
    },
  )
}

const lossLines = (overrides?: Overrides) =>
  stockLines(
    '150px',
    {
      numberShow: total('0.00'),
      costPriceShow: { morenName: '成本价' },
      priceShow: { morenName: '金额', ...total('0.00') },
    },
    overrides,
  )

/**
 * `standard` gives the warehouse column no title, so it would be empty without `warehouse`.
 */
const otherLines = (warehouse: string) =>
  standardColumns(
    `${goods} hmxStorehouseId numberShow salePriceShow allPriceShow isGive remark ${outerCodes} ${extension}`,
    {
      hmxStorehouseId: { morenName: warehouse },
      numberShow: total('0.00'),
      salePriceShow: { morenName: '单价' },
      allPriceShow: total('0.00'),
    },
  )

/**
 * `standard` marks `numberShow` as required; `undefined` lifts that, while the title and the input
 * type stay.
 */
const optionalQuantity = { isRequired: undefined, ...total(0) }

export const stock: Layouts = {
  期初库存录入: () =>
    standardColumns(
      `idx goodsNumber goodsCode goodsName norms unit numberShow costPriceShow stockPriceShow assistUnit assistNumberShow
      remark`,
      {
        goodsName: { cellWidth: '200px' },
        ...each('norms unit', { cellWidth: '150px' }),
        numberShow: { morenName: '库存数量', cellWidth: '150px', isRequired: undefined, ...total('0.00') },
        costPriceShow: { morenName: '成本价', cellWidth: '150px', showType: 'input' },
        stockPriceShow: { morenName: '库存金额', cellWidth: '150px', showType: 'input', ...total('0.00') },
        assistUnit: { morenName: '辅助单位2', cellWidth: '150px', showType: 'selectDw' },
        assistNumberShow: { morenName: '辅助单位数量2', cellWidth: '150px' },
      },
    ),
  // The last argument replaces the usual 200px of the remark with 230px.
  盘点单: () =>
    stockLines(
      '113px',
      {
        numberShow: { morenName: '盘点数量', ...total('0.00') },
        costPriceShow: { morenName: '成本价' },
        priceShow: { morenName: '金额', noModify: true, ...total('0.00') },
      },
      { remark: { cellWidth: '230px' } },
    ),
  // The empty entry replaces `{ cellWidth: '150px' }` for `unit`, so this column falls back to the
  // general 100px, while it has 150px in 报溢单.
  报损单: () => lossLines({ unit: {} }),
  报溢单: () => lossLines(),
  调拨单同价调拨: () =>
    stockLines('150px', {
      costPriceShow: { morenName: '原成本价' },
      numberShow: optionalQuantity,
      priceShow: { morenName: '金额', ...total(0) },
    }),
  调拨单变价调拨: () =>
    stockLines('150px', {
      costPriceShow: { morenName: '原成本价' },
      allotPriceShow: { morenName: '调拨单价', showType: 'input' },
      numberShow: optionalQuantity,
      allotAllpriceShow: { morenName: '调拨差额', ...total(0) },
      priceShow: { morenName: '金额', ...total(0) },
    }),
  成本调整单: () =>
    stockLines('150px', {
      surplusNumberShow: { morenName: '库存数量', ...total('0.00') },
      oldPriceShow: { morenName: '调前成本价' },
      updateNumberShow: { morenName: '调整数量', ...total('0.00') },
      newPriceShow: { morenName: '调后单价', showType: 'input' },
      trimPriceShow: { morenName: '调整金额', ...total('0.00') },
    }),
  其他入库单: () => otherLines('入货仓库'),
  其他出库单: () => otherLines('出货仓库'),
  // Number and code get `noModify: false` in place of the `true` from `standard`; `goodsName`
  // keeps its `true`, and only its width changes, from 200px to 300px.
  序列号调整单: () =>
    stockLines(
      '150px',
      {
        beforeSerialNumberOne: { morenName: '调整前序列号1', showType: 'table' },
        afterSerialNumberOne: { morenName: '调整后序列号1', showType: 'input' },
        beforeSerialNumberTwo: { morenName: '调整前序列号2' },
        afterSerialNumberTwo: { morenName: '调整后序列号2', showType: 'input' },
      },
      { ...each('goodsNumber goodsCode', { noModify: false }), goodsName: { cellWidth: '300px' } },
    ),
}
