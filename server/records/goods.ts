import { randomUUID } from 'node:crypto'
import { accMul, hiddenFigure } from '@rules/exact'
import { costMethod, natures, seasons, styles } from '@rules/goods/choices'
import { faultOf, readGoods, switches, writtenGoods } from '@rules/goods/record'
import { openingStock } from '@rules/goods/stock'
import { unitPrices, type Goods, type GoodsUnit, type OpeningStock } from '@rules/goods/types'
import { Refusal, text } from '../core/api'
import { attributeTexts } from './attributes'
import { currentBook, isOn, seesCosts, type Member } from '../access/books'
import { collection } from '../core/collection'
import { stockOf } from '../ledger/stock'
import { refuseOutdated, refuseTwins, revised, withTexts, written, type Master } from './masters'
import { now } from '../core/time'
import { hasOpeningStock, openingLines, saveOpeningOfGoods } from './openingStock'
import { defaultWarehouse, warehouses } from './warehouses'

/** Goods with their units and prices, stock limits and opening stock. */

export const goodsCategories = collection<Master>('goods_category', ['hmxAccountBookId'])
export const categoryName = (id: string) => text(goodsCategories.get(id)?.goodsTypeName) || '未分类'
export const units = collection<Master>('unit', ['hmxAccountBookId,unitName'])

export const goods = collection<Master>(
  'goods',
  [
    'hmxAccountBookId,disabledStatus',
    'hmxAccountBookId,goodsName',
    'hmxAccountBookId,goodsNumber',
    'hmxGoodsTypeId',
    'goodsNatureId',
    'specialFunctionType',
  ],
  ['goodsName', 'goodsNumber', 'pinyinCode', 'specs', 'barCodes'],
)

export type KeptGoods = Master & Goods & Required<Pick<Goods, 'goodsWarnings'>>

export const basePrices = [...unitPrices, 'discountRatioOne', 'discountRatioTwo'] as const

const textOf = (choices: { value: string; text: string }[]) => (code: string) =>
  choices.find(({ value }) => value === code)?.text

const texts = {
  hmxGoodsTypeId: (id: string) => goodsCategories.get(id)?.goodsTypeName as string,
  baseUnit: (id: string) => units.get(id)?.unitName as string,
  goodsNatureId: textOf(natures),
  costCalculation: () => costMethod,
  colorSizeSeason: textOf(seasons),
  colorSizeStyle: textOf(styles),
}

const warehouseName = (id: string) => text(warehouses.get(id)?.storehouseName)

const isOpened = () => Boolean(currentBook().opened)

/** A goods that bills or the opening stock have used stays, and is counted as it was. */
export const isUsed = ({ id, doOrder }: KeptGoods) => doOrder === '1' || hasOpeningStock(id)

/** The opening stock of the goods, that of the default warehouse first. */
function openingRows({ id: goodsId }: KeptGoods): OpeningStock[] {
  const usual = defaultWarehouse()?.id ?? ''
  const rows = openingLines
    .find({ goodsId })
    .map(({ id, hmxStorehouseId, number, unit, scale, costPrice, stockPrice }) => ({
      id,
      goodsId,
      storehouseId: hmxStorehouseId,
      storehouseId_dictText: warehouseName(hmxStorehouseId),
      ...{ number, unit, scale, costPrice, stockPrice },
      zsNumber: accMul(number, scale),
    }))
  const first = rows.filter(({ storehouseId }) => storehouseId === usual)
  const others = rows.filter((row) => !first.includes(row))
  const none = { ...openingStock(), storehouseId: usual, storehouseId_dictText: warehouseName(usual) }
  return [...(first.length ? first : [none]), ...others]
}

/** The goods as a page reads it, with its stock; costs stay hidden from those who may not see them. */
export function shownGoods(record: KeptGoods, member: Member, storehouse = '') {
  const [base] = record.goodsManyNorms
  const stock = stockOf(record.id, storehouse)
  const known = seesCosts(member)
  const openings = openingRows(record).map((row) =>
    known ? row : { ...row, costPrice: hiddenFigure, stockPrice: hiddenFigure },
  )
  const figures = { ...stock, costPrice: known ? stock.costPrice : hiddenFigure }
  return {
    ...withTexts(record, texts),
    ...attributeTexts(record),
    ...Object.fromEntries(Object.keys(switches).map((name) => [name, String(record[name])])),
    ...Object.fromEntries(basePrices.map((price) => [price, base[price]])),
    ...figures,
    goodsInventoryVos: [figures],
    goodsWarnings: record.goodsWarnings.map((row) =>
      row.hmxStorehouseId ? { ...row, hmxStorehouseName: warehouseName(row.hmxStorehouseId) } : row,
    ),
    initialInventoryInfos: openings,
    stockStatus: String(!isOpened()),
    multiStockStatus: String(openings.length > 1),
    ...(isUsed(record) && { doOrder: '1' }),
  }
}

/** What only the server writes, or a page only shows. */
const notKept: string[] = ['doOrder', 'number', 'useNumber', 'costPrice', 'goodsInventoryVos', ...basePrices]

function unitId(hmxAccountBookId: string, unitName: string): string {
  const known = units.first({ hmxAccountBookId, unitName })
  return (known ?? units.add({ hmxAccountBookId, unitName })).id
}

/** Bills name rows by their ids, which are therefore never given twice. */
const withIds = <T extends { id?: string }>(rows: T[]) => rows.map((row) => ({ ...row, id: row.id || randomUUID() }))

/** Checks the goods and puts it into the form in which it is kept and found. */
function arrange(given: Record<string, unknown>, hmxAccountBookId: string): Master {
  const read = readGoods(given as unknown as Goods)
  const fault = faultOf(read)
  if (fault) throw new Refusal(fault)
  const record = writtenGoods(read, [])
  const rows = record.goodsManyNorms
  const ids = rows.map(({ unit }) => unitId(hmxAccountBookId, unit))
  return {
    ...record,
    hmxAccountBookId,
    goodsManyNorms: withIds(rows),
    goodsWarnings: withIds(read.goodsWarnings),
    initialInventoryInfos: undefined,
    baseUnit: ids[0],
    barCodes: rows.map(({ barCode }) => ` ${barCode ?? ''} `).join(''),
  }
}

const unique = [
  { field: 'goodsName', label: '商品名称', unless: 'allow_goods_name_repeat' },
  { field: 'goodsNumber', label: '商品编码', unless: 'allow_goods_number_repeat' },
]

/** The goods of which a unit bears exactly this barcode. */
export function withBarCode(hmxAccountBookId: string, barCode: string): KeptGoods[] {
  const { records } = goods.page({ match: { hmxAccountBookId }, search: ` ${barCode} `, pageSize: 100 })
  return (records as KeptGoods[]).filter((record) => record.goodsManyNorms.some((row) => row.barCode === barCode))
}

function checkUnique(record: Master, id?: string): void {
  const book = record.hmxAccountBookId
  refuseTwins(goods, unique, record, id)
  if (isOn('allow_goods_bar_code_repeat')) return
  const barCodes = (record.goodsManyNorms as GoodsUnit[]).flatMap((row) => row.barCode || [])
  const double = barCodes.find((code, index) => barCodes.indexOf(code) !== index)
  const taken = double ?? barCodes.find((code) => withBarCode(book, code).some((other) => other.id !== id))
  if (taken) throw new Refusal(`条形码“${taken}”已存在`)
}

const kept = (given: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(written(given)).filter(([field]) => !notKept.includes(field)))

/** Whoever opens the account book fixes its opening stock: from then on the pages only show it. */
function keepOpenings(record: KeptGoods, sent: unknown): void {
  if (isOpened()) return
  const { hmxAccountBookId } = record
  const rows = (Array.isArray(sent) ? (sent as OpeningStock[]) : openingRows(record)).map((row) => {
    const storehouse = row.storehouseId ? warehouses.get(row.storehouseId) : defaultWarehouse()
    if (Number(row.number) && storehouse?.hmxAccountBookId !== hmxAccountBookId)
      throw new Refusal('分仓库期初的仓库名称不能为空！')
    // What was hidden from the user stays as it is.
    const told = Object.entries(row).filter(([, value]) => value !== hiddenFigure)
    return { ...Object.fromEntries(told), storehouseId: storehouse?.id ?? '' }
  })
  saveOpeningOfGoods(record, rows)
}

export function addGoods(given: Record<string, unknown>, book: string, createBy: string): string {
  const record = { ...arrange(kept(given), book), createBy, createTime: now() }
  checkUnique(record)
  const added = goods.add(record)
  keepOpenings(added as KeptGoods, given.initialInventoryInfos)
  return added.id
}

export function changeGoods(stored: KeptGoods, given: Record<string, unknown>): void {
  refuseOutdated(stored, given)
  const record = arrange({ ...stored, ...kept(given) }, stored.hmxAccountBookId)
  if (isUsed(stored)) {
    if (record.specialFunctionType !== stored.specialFunctionType)
      throw new Refusal('商品已在单据中使用，不能更改序列号和颜色尺码')
    const [basicUnit] = record.goodsManyNorms as GoodsUnit[]
    if (record.goodsNatureId !== stored.goodsNatureId || basicUnit.id !== stored.goodsManyNorms[0].id)
      throw new Refusal('商品已在单据中使用，不能更改商品性质和基本单位')
  }
  checkUnique(record, stored.id)
  keepOpenings(goods.change(stored.id, revised(stored, record, given)) as KeptGoods, given.initialInventoryInfos)
}

/** From its first bill on, a goods stays, and is counted as it was. */
export function markUsed(ids: string[]): void {
  for (const id of new Set(ids)) if (goods.get(id)?.doOrder !== '1') goods.change(id, { doOrder: '1' })
}
