/*
 * Turns a compact table of rows into the default column layout for goods. Each row gives the
 * field, the title, the visibility and optional settings, and goodsLayout expands it into a full
 * column.
 */
import type { Column } from './column'

/** The columns of goods. The titles of the last five, the extension fields, are chosen by the user. */

type Row = [props: string, title: string, shown: boolean, more?: Partial<Column>]

/**
 * Shared by many rows, which is harmless because its fields are spread into each column.
 */
const wide = { cellWidth: '150px' }

/**
 * The order of the rows is the order of the columns. The last entry generates five rows, from
 * extendField1 with the title 商品扩展属性一 to extendField5 with 商品扩展属性五.
 */
const rows: Row[] = [
  ['goodsNumber', '商品编码', true, { ...wide, noModify: true }],
  ['barCode', '条形码', false, wide],
  ['goodsName', '商品名称', true, { ...wide, isRequired: true }],
  ['baseUnit_dictText', '基本单位', true, wide],
  ['specs', '规格', true, wide],
  ['number', '库存数量', false, wide],
  ['useNumber', '可用数量', false, wide],
  ['supUnit', '辅助单位', false, wide],
  ['specss', '辅助单位规格', false, wide],
  ['hmxGoodsTypeId_dictText', '商品类别', false, wide],
  ['retailPrice', '零售价', true, wide],
  ['presetPriceOne', '预设售价一', false, wide],
  ['presetPriceTwo', '预设售价二', false, wide],
  ['presetBidPrice', '预设进价', true, wide],
  ['goodsNatureName', '商品性质', false, wide],
  ['discountRatioOne', '预设折扣一', false, wide],
  ['discountRatioTwo', '预设折扣二', false, wide],
  ['pinyinCode', '拼音码', false, wide],
  ['productionAddress', '产地', false],
  ['costCalculation_dictText', '成本核算方法', false],
  ['goodsRemark', '备注', false, wide],
  ...['一', '二', '三', '四', '五'].map((number, index): Row => [
    `extendField${index + 1}`,
    `商品扩展属性${number}`,
    false,
    { cellWidth: '180px' },
  ]),
]

/**
 * Builds new objects on each call, so a page may change its layout without touching the defaults.
 * The extra settings are spread last and can override a default, as noModify does for goodsNumber;
 * a row without them simply gets no width.
 */
export const goodsLayout = (): Column[] =>
  rows.map(([props, morenName, shown, more]) => ({
    props,
    morenName,
    zidingyiName: '',
    morenState: shown,
    zidingyiState: shown,
    noModify: false,
    ...more,
  }))
