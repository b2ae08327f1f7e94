/*
 * Builds the field tables of stock bills, balance adjustments and production bills. Presets such
 * as `goods`, `unit` and `summed` are combined into columns, and `stock`, `balance`, `onlyColumns`
 * or `production` wraps these in a head and a foot. Columns end up in a record under their
 * `props`, so a second column with the same name would replace the first. Heads and feet are lists
 * in some tables and records in others, and code that reads them has to accept both. Several
 * tables share column objects, so a change made in place would show in more than one type of bill.
 */
import {
  byProps,
  column,
  handler,
  keyed,
  listed,
  notes,
  type ColumnEntry,
  type FieldTable,
  type Labels,
} from './fieldTable'

/** A column with the settings of a column layout. Templates store these settings, but printing ignores them. */
const laidOut = (props: string, name: string, width: number | string, more = {}): ColumnEntry => ({
  ...column(props, name),
  isShow: true,
  zidingyiName: '',
  zidingyiState: true,
  cellWidth: typeof width === 'number' ? `${width}px` : width,
  ...more,
})

const input = { showType: 'input' }
/**
 * Spread into each column, so every column has its own `sumValue` and does not share a running
 * total with another.
 */
const summed = { isSum: true, sumValue: 0 }
const required = { isRequired: true, ...input }

/**
 * One object that every table made by `stock` refers to, as `byProps` does not copy entries. Copy
 * it before changing it for a single bill.
 */
const position = laidOut('idx', '序号', 70, { noModify: true })
/**
 * Makes new objects on each call, unlike `position`. Only the widths of the name and the
 * specification vary; number and bar code stay at 150px. `norms` is the one column here without
 * `noModify`.
 */
const goods = (nameWidth: number, normsWidth: number) => [
  laidOut('goodsNumber', '商品编码', 150, { showLength: true, noModify: true }),
  laidOut('goodsCode', '条形码', 150, { noModify: true }),
  laidOut('goodsName', '商品名称', nameWidth, { isRequired: true, showType: 'table', noModify: true }),
  laidOut('norms', '规格', normsWidth),
]
const unit = (width: number) => laidOut('unit', '单位', width, { showType: 'selectDw' })

/**
 * Frames the given columns with the position in front and the remark at the end. The remark is off
 * by default, because `laidOut` spreads its last argument over the `morenState: true` that
 * `column` sets. Callers should not pass a `remark` of their own, as this one would overwrite it.
 * Head and foot become lists, not records.
 */
const stock = (head: Labels, columns: ColumnEntry[]): FieldTable => ({
  billHead: listed(head),
  billBody: byProps([position, ...columns, laidOut('remark', '商品备注', 113, { morenState: false })]),
  billFoot: listed({ totalMoney: '合计金额', ...notes }),
})

/**
 * Not for every stock bill: the count, for example, has its date in `checkTime` and its number in
 * `serialNumber`.
 */
const numbered = { commitTime: '单据日期', orderNumber: '单据编号' }

/**
 * Both kinds of transfer refer to this one table, so an edit here reaches the two of them.
 */
const transfer = stock(
  {
    ...numbered,
    hmxCStorehouseId_dictText: '调出仓库',
    hmxRStorehouseId_dictText: '调入仓库',
    commitTypeName: '调拨方式',
    ...handler,
  },
  [
    ...goods(200, 150),
    laidOut('costPrice', '原成本价', 150),
    unit(150),
    laidOut('number', '数量', 150, { ...input, ...summed }),
    laidOut('price', '调拨金额', 150, summed),
  ],
)

/** For the bills of losses and overflows. */
const difference = (warehouse: string, unitWidth: number) =>
  stock({ ...numbered, hmxStorehouseId_dictText: warehouse, ...handler }, [
    ...goods(200, 150),
    laidOut('costPrice', '单价', 150, input),
    unit(unitWidth),
    laidOut('number', '数量', 150, { ...required, ...summed }),
    laidOut('price', '金额', 150, summed),
  ])

/**
 * `price` is the name of the field with the unit price, `goodsPrice` for goods coming in and
 * `salePrice` for goods going out; its label is the same in both. The partner is printed before
 * the fields in `head`.
 */
const otherMove = (head: Labels, price: string) =>
  stock({ hmxCompanyId_dictText: '供应商', ...head }, [
    ...goods(150, 100),
    unit(100),
    laidOut('number', '数量', 100, { ...required, ...summed }),
    laidOut(price, '单价', 100, input),
    laidOut('allPrice', '金额', 100, { ...input, ...summed }),
  ])

/**
 * Sets the default and the user's position to the same number. The numbers 1 to 3 in `balance`
 * follow the order of its columns, and `idx` in front of them has none.
 */
const inputAt = (sort: number) => ({ ...input, morenSort: sort, zidingyiSort: sort, noModify: false })

/** For balance adjustments. `line` is the prefix of the fields in their lines. */
const balance = (subject: Labels, line: 'change' | 'fee', name: string): FieldTable => ({
  billHead: keyed({ commitTime: '单据日期', ...subject, ...handler }),
  billBody: byProps([
    laidOut('idx', '序号', 70),
    laidOut(`${line}TypeName`, name, '20vw', { ...inputAt(1), showLength: true }),
    laidOut(`${line}MoneyShow`, '金额', '20vw', { ...inputAt(2), ...summed }),
    laidOut('remark', '摘要', '40vw', inputAt(3)),
  ]),
  billFoot: listed({ remark: '调整原因' }),
})
/**
 * Goes with the prefix 'change', and `partner` with 'fee'. The two have to be changed together:
 * 'change' leads to `changeTypeName` and `changeMoneyShow`, 'fee' to `feeTypeName` and
 * `feeMoneyShow`.
 */
const account = { accountId_dictText: '资金账户' }
const partner = { companyId_dictText: '往来单位' }

/**
 * For tables without head and foot. The remark is spread last and so becomes the last column;
 * unlike in `stock`, it is printed by default.
 */
const onlyColumns = (labels: Labels): FieldTable => ({
  billHead: [],
  billBody: byProps(Object.entries({ ...labels, remark: '备注' }).map(([props, name]) => column(props, name))),
  billFoot: [],
})

/**
 * Makes an entry whose key may differ from its `props`, which `keyed` cannot do.
 */
const field = (props: string, name: string, value = '') => ({ props, name, value, selected: true })
const sampleNumber = 'XSCKD20210608003'

/**
 * In 拆装单 some keys differ from the `props` inside: `createOrderDate` holds `commitTime`, and the
 * column `salePrice` holds `costPrice`. Rebuilding these records with `byProps` would therefore
 * move entries to other keys. In 成本调整单 the date comes after the handler, since the head is printed
 * in the order written.
 */
export const stockFields: Record<string, FieldTable> = {
  盘点单: stock({ checkTime: '单据日期', serialNumber: '单据编号', hmxStorehouseId_dictText: '盘点仓库', ...handler }, [
    ...goods(200, 113),
    laidOut('costPrice', '单价', 113),
    unit(113),
    laidOut('number', '数量', 113, { ...required, ...summed }),
    laidOut('price', '金额', 113, summed),
  ]),
  调拨单同价调拨: transfer,
  调拨单变价调拨: transfer,
  报损单: difference('报损仓库', 100),
  报溢单: difference('报益仓库', 150),
  成本调整单: stock({ hmxStorehouseId_dictText: '调整仓库', ...handler, commitTime: '调整日期' }, [
    ...goods(200, 150),
    unit(150),
    laidOut('updateNumber', '调整数量', 150, summed),
    laidOut('newPrice', '调后单价', 150, input),
    laidOut('trimPrice', '调整金额', 150, summed),
  ]),
  其他入库单: otherMove(
    {
      hmxStorehouseId_dictText: '入库仓库',
      ...handler,
      hmxInType_dictText: '入库类型',
      putTime: '入库日期',
      hmxInDeptId_dictText: '入库部门',
    },
    'goodsPrice',
  ),
  其他出库单: otherMove(
    {
      hmxOutStorehouseId_dictText: '出库仓库',
      ...handler,
      hmxOutType_dictText: '出库类型',
      outTime: '出库日期',
      hmxOutDeptId_dictText: '出库部门',
    },
    'salePrice',
  ),
  期初库存录入: onlyColumns({
    numberShow: '库存数量',
    costPriceShow: '成本价',
    stockPriceShow: '库存金额',
    assistUnit: '辅助单位2',
    assistNumberShow: '辅助单位数量2',
  }),
  库存调整单: onlyColumns({
    adjustNumberShow: '调整后库存',
    adjustCostPriceShow: '调整后成本价',
    formerNumberShow: '原库存数',
    adjustDifferenceShow: '调整后差额',
  }),
  资金增加: balance(account, 'change', '收入名称'),
  资金减少: balance(account, 'change', '费用名称'),
  应收款增加: balance(partner, 'fee', '收入名称'),
  应收款减少: balance(partner, 'fee', '费用名称'),
  应付款增加: balance(partner, 'fee', '费用名称'),
  应付款减少: balance(partner, 'fee', '收入名称'),
  拆装单: {
    billHead: {
      createOrderDate: field('commitTime', '单据日期', sampleNumber),
      orderNumber: field('orderNumber', '单据编号', sampleNumber),
      hmxOutStorehouseId_dictText: field('hmxCStorehouseId_dictText', '拆前仓库'),
      hmxStorehouseId_dictText: field('hmxRStorehouseId_dictText', '拆后仓库'),
      ...keyed(handler),
    },
    billBody: {
      salePrice: column('costPrice', '成本价'),
      ...byProps([column('number', '数量'), column('allPrice', '金额'), column('remark', '商品备注', false)]),
    },
    billFoot: keyed(notes),
  },
}

/**
 * `date` is the name of the field that holds the date, used as a computed key; the label stays the
 * same. The columns are taken as given: unlike `stock`, this adds neither a position nor a remark.
 */
const production = (date: string, head: Labels, columns: ColumnEntry[]): FieldTable => ({
  billHead: listed({ [date]: '单据日期', orderNumber: '单据编号', ...head }),
  billBody: byProps(columns),
  billFoot: listed({ remark: '备注' }),
})

/**
 * Shared by the production plan and the receipt of finished goods. The two sums carry no
 * `sumValue`, unlike those made with `summed`, and the remark is switched off in both the default
 * and the user's setting.
 */
const products = [
  ...goods(200, 113),
  laidOut('salePrice', '单价', 113),
  unit(113),
  laidOut('number', '数量', 113, { ...required, isSum: true }),
  laidOut('allPrice', '金额', 113, { isSum: true }),
  laidOut('remark', '备注', 150, { morenState: false, zidingyiState: false }),
]

/**
 * Plain columns without layout settings. The bill for issued materials spreads them into a new
 * list and adds `basicNumber2` after the remark, which leaves the bill for returned materials
 * unchanged.
 */
const materials = [
  column('salePrice', '单价'),
  column('number', '数量'),
  column('allPrice', '金额'),
  column('unit', '单位'),
  column('remark', '备注', false),
]

/**
 * The name fields differ between the bills: the plan and the finished goods use `sysUserName` and
 * `hmxStorehouseName`, the two bills of materials the `_dictText` fields. `handler` cannot simply
 * replace the former.
 */
export const productionFields: Record<string, FieldTable> = {
  生产计划单: production('orderTime', { hmxStorehouseName: '入库仓库', sysUserName: '经手人' }, products),
  生产领料单: production(
    'createOrderDate',
    { hmxOutStorehouseId_dictText: '出库仓库', hmxOutDeptId_dictText: '领料部门', ...handler },
    [...materials, column('basicNumber2', '辅助单位数量', false)],
  ),
  生产退料单: production(
    'createOrderDate',
    { hmxStorehouseId_dictText: '入库仓库', hmxInDeptId_dictText: '退料部门', ...handler },
    materials,
  ),
  成品入库单: production(
    'putTime',
    { hmxStorehouseName: '入库仓库', sysOrgName: '入库部门', sysUserName: '经手人' },
    products,
  ),
}
