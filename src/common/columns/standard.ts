import type { Column } from './column'

/** The columns that most tables share, and functions with which a layout overrides some of their properties. */

export type Overrides = Record<string, Partial<Column>>

/** A column that is hidden by default. */
export const hidden = { morenState: false, zidingyiState: false }
/** A column whose default is "visible", but which is hidden until the user turns it on. */
export const initiallyHidden = { zidingyiState: false }

/** A row number that the user can hide. */
export const optionalRowNumber = { idx: { noModify: undefined } }

/** Shows the sum of the column. `sumValue` is the sum of an empty table. */
export const total = (sumValue: Column['sumValue']) => ({ isSum: true, sumValue })

const inputCell = { showType: 'input' } as const
const optionalColumn = { ...hidden, cellWidth: '180px', noModify: false }

/** Five numbered columns, such as extension fields. */
const numbered = (props: string, title: string, column: Partial<Column>): Overrides =>
  Object.fromEntries(
    ['一', '二', '三', '四', '五'].map((number, index) => [
      `${props}${index + 1}`,
      { morenName: title + number, ...column },
    ]),
  )

const standard: Overrides = {
  idx: { morenName: '序号', cellWidth: '70px', noModify: true },
  goodsNumber: { morenName: '商品编码', cellWidth: '150px', noModify: true, showLength: true },
  goodsCode: { morenName: '条形码', cellWidth: '150px', noModify: true },
  goodsName: { morenName: '商品名称', cellWidth: '150px', noModify: true, isRequired: true, showType: 'table' },
  norms: { morenName: '规格' },
  unit: { morenName: '单位', showType: 'selectDw' },
  unitList: { morenName: '单位数据', isShow: false, cellWidth: undefined },
  hmxStorehouseId: { cellWidth: '120px', isRequired: true, showType: 'selectCk' },
  numberShow: { morenName: '数量', isRequired: true, ...inputCell },
  salePriceShow: inputCell,
  discountRate: { morenName: '折扣率%', ...inputCell },
  discountUnitPriceShow: { morenName: '折扣单价', ...inputCell },
  taxRate: { morenName: '税率%', ...inputCell },
  taxUnitPriceShow: { morenName: '含税单价', ...inputCell },
  taxPriceShow: { morenName: '税额' },
  allPriceShow: { morenName: '金额', ...inputCell },
  arrivalTime: { morenName: '到货日期', cellWidth: '130px', showType: 'date' },
  arrivalNumber: { morenName: '已到货数量', ...total(0) },
  notArrivalNumberShow: { morenName: '未到货数量', ...total(0) },
  isGive: { morenName: '赠品', cellWidth: '60px', showType: 'check' },
  remark: { morenName: '备注', ...inputCell },
  outerGoodsName: { morenName: '外部商品名称', ...inputCell },
  outerGoodsNumber: { morenName: '外部商品编码', ...inputCell },
  outerGoodsSpecs: { morenName: '外部商品规格', ...inputCell },
  outerGoodsUnit: { morenName: '外部单位', ...inputCell },
  ...numbered('orderInfoExtendField', '明细扩展属性', { ...optionalColumn, ...inputCell }),
  ...numbered('extendField', '商品扩展属性', { ...optionalColumn, ...inputCell, noCustom: true }),
  ...numbered('extendValue', '明细扩展数值', { ...optionalColumn, editHeader: false }),
  formulaId: { morenName: '计算公式名称', ...optionalColumn },
  formula: { morenName: '自定义计算公式', ...optionalColumn },
}

const namesOf = (columns: string) => columns.match(/\S+/g) ?? []

/** The names of columns that many layouts have next to each other. */
export const goods = 'idx goodsNumber goodsCode goodsName norms unit unitList'
export const prices = 'discountRate discountUnitPriceShow taxRate taxUnitPriceShow taxPriceShow'
export const outerCodes = 'outerGoodsName outerGoodsNumber outerGoodsSpecs outerGoodsUnit'
export const lineFields = [1, 2, 3, 4, 5].map((number) => `orderInfoExtendField${number}`).join(' ')
export const extension = `${lineFields} ${lineFields.replaceAll('orderInfoExtendField', 'extendField')}`
export const formula = `${lineFields.replaceAll('orderInfoExtendField', 'extendValue')} formulaId formula`

/** The same overrides for several columns. */
export const each = (columns: string, column: Partial<Column>): Overrides =>
  Object.fromEntries(namesOf(columns).map((props) => [props, column]))

/** The named columns in the given order, with their overrides. An override with `undefined` removes a property. */
export const standardColumns = (columns: string, overrides: Overrides = {}): Column[] =>
  namesOf(columns).map((props) => ({
    props,
    morenName: '',
    zidingyiName: '',
    morenState: true,
    zidingyiState: true,
    isShow: true,
    cellWidth: '100px',
    ...standard[props],
    ...overrides[props],
  }))
