import { randomUUID } from 'node:crypto'
import { goodsFault, hasColorSize, readGoods, goodsToSend } from '@rules/goods/record'
import { limitsOf, type Limited } from '@rules/goods/stock'
import type { Goods, GoodsUnit } from '@rules/goods/types'
import { priceOfUnit } from '@rules/goods/units'
import { currentBook, isOn, seesCosts } from '../access/books'
import { list, Refusal, text, type Call } from '../core/api'
import { field, readSent } from '../core/input'
import { attributeName, attributes, refuseManyCells } from './attributes'
import { goods, isUsed, openingRows, units, goodsWithBarCode, type StoredGoods } from './goods'
import { goodsFields } from './goodsInput'
import { createdBy, refuseOutdated, refuseDuplicates, withNextRevision, type Master, type Unique } from './masters'
import { openingFigures, openingLinesOf, saveOpeningOfGoods } from './openingStock'
import { placesOfUnits } from './recordsInUse'
import { defaultWarehouse, isOwnWarehouse, warehouseName, warehouses } from './warehouses'

/** Adds and changes goods. */

const unitId = (unitName: string) => (units.first({ unitName }) ?? units.add({ unitName })).id

/** Gives each row a unique id. Stored rows keep their ids, because bills refer to them. */
function withIds<T extends { id?: string; unit?: string }>(rows: T[], stored: T[] = []) {
  const unusedIds = new Set(stored.map(({ id }) => id))
  const keptIds = rows.map(({ id }) => (id && unusedIds.delete(id) ? id : undefined))
  return rows.map((row, index) => {
    // A unit that was deleted and entered again gets its old id back.
    const sameUnit = stored.find(({ id, unit }) => unit && unit === row.unit && unusedIds.has(id))?.id
    return { ...row, id: keptIds[index] ?? (unusedIds.delete(sameUnit) && sameUnit ? sameUnit : randomUUID()) }
  })
}

const attributeFields = [
  ['specialFunctionColorId', '颜色'],
  ['specialFunctionSizeId', '尺码'],
] as const

/**
 * The ids of the selected colours or sizes, and of those of the goods that were deleted: no page sends these, but the
 * goods may still be in stock in them. Refuses to remove any if the goods is in use.
 */
function attributesToStore(title: string, sent: unknown, stored: unknown, isInUse: boolean): string {
  const selected = list(sent)
  const notSent = list(stored).filter((id) => !selected.includes(id))
  const removed = notSent.find((id) => !attributes.get(id)?.hidden)
  if (removed && isInUse) throw new Refusal(`${title}“${attributeName(removed)}”已在单据中使用，不能取消`)
  return [...selected, ...notSent.filter((id) => attributes.get(id)?.hidden)].join()
}

/** Checks a goods and converts it into the form in which it is stored. */
function toStoredForm(sent: Call['data'], stored?: StoredGoods): Master & Goods {
  const record = readGoods({ goodsManyNorms: [], ...stored, ...readSent(goodsFields, sent) } as Goods)
  const isInUse = Boolean(stored && isUsed(stored) && hasColorSize(stored))
  for (const [name, title] of attributeFields)
    record[name] = attributesToStore(title, record[name], stored?.[name], isInUse)
  const countsOf = (one?: Goods) => attributeFields.map(([name]) => list(one?.[name]).length)
  const [formerColors, formerSizes] = countsOf(stored)
  refuseManyCells(countsOf(record), formerColors * formerSizes)
  const fault = goodsFault(record)
  if (fault) throw new Refusal(fault)
  const rows = record.goodsManyNorms
  return {
    ...goodsToSend(record, []),
    goodsManyNorms: withIds(rows, stored?.goodsManyNorms),
    goodsWarnings: withIds(record.goodsWarnings, stored?.goodsWarnings),
    initialInventoryInfos: undefined,
    baseUnit: rows.map(({ unit }) => unitId(unit))[0],
    barCodes: rows.map(({ barCode }) => ` ${barCode ?? ''} `).join(''),
  }
}

const unique: Unique[] = [
  { field: 'goodsName', label: '商品名称', unless: 'allow_goods_name_repeat' },
  { field: 'goodsNumber', label: '商品编码', unless: 'allow_goods_number_repeat' },
]

function checkUnique(record: Master & Goods, id?: string): void {
  refuseDuplicates(goods, unique, record, id)
  if (isOn('allow_goods_bar_code_repeat')) return
  const barCodes = record.goodsManyNorms.flatMap((row) => row.barCode || [])
  const repeated = barCodes.find((code, index) => barCodes.indexOf(code) !== index)
  const duplicate = repeated ?? barCodes.find((code) => goodsWithBarCode(code).some((other) => other.id !== id))
  if (duplicate) throw new Refusal(`条形码“${duplicate}”已存在`)
}

/** Refuses to change the stock limits in a warehouse that the member may not use. */
function refuseForeignLimits(record: Limited, { member }: SaveRequest, stored: Limited = {}): void {
  const isOwn = isOwnWarehouse({ member })
  const changed = warehouses.ids({}).find((id) => {
    const [before, after] = [stored, record].map((one) => limitsOf(one, id))
    return !isOwn(id) && (before.miniStock !== after.miniStock || before.highStock !== after.highStock)
  })
  if (changed) throw new Refusal(`没有使用仓库“${warehouseName(changed)}”的权限，不能更改它的库存预警`)
}

const openingRow = field.record('期初库存', { ...openingFigures, storehouseId: field.id('期初仓库', warehouses) })

/**
 * A member who is kept to some warehouses is shown, and sends, only the opening stock there. Refuses his page if he may
 * use others by now, since their opening stock would be deleted.
 */
function refuseMissingLines({ id }: StoredGoods, { data, member }: SaveRequest): void {
  const shownIn = field.optional(field.list('仓库', field.text('仓库')))(data.openingStorehouseIds)
  if (shownIn && openingLinesOf(id, member).some(({ hmxStorehouseId }) => !shownIn.includes(hmxStorehouseId)))
    throw new Refusal('您可以使用的仓库已有变动，请重新打开商品后再修改')
}

const quantitiesIn = (rows: { number?: unknown }[]) => rows.flatMap(({ number }) => Number(number) || []).join()

/**
 * Saves the opening stock of a goods, which can only change until the account book is opened. If that has happened while
 * the page was open (`stockStatus`), it refuses what the user has typed there.
 */
function saveOpeningStock(record: StoredGoods, call: SaveRequest): void {
  const { data, member } = call
  const { opened } = currentBook()
  if (opened && !field.flag('期初库存')(data.stockStatus)) return
  const stored = openingRows(record, member)
  const sent = field.list('期初库存', openingRow)(data.initialInventoryInfos ?? stored)
  if (opened && quantitiesIn(sent) !== quantitiesIn(stored)) throw new Refusal('账套已经开账，期初库存不能修改')
  if (opened) return
  refuseMissingLines(record, call)
  const rows = sent.filter(({ number }) => number)
  const defaultId = defaultWarehouse()?.id ?? ''
  if (!defaultId && rows.some(({ storehouseId }) => !storehouseId)) throw new Refusal('分仓库期初的仓库名称不能为空！')
  const rowsInWarehouses = rows.map((row) => ({ ...row, storehouseId: row.storehouseId || defaultId }))
  saveOpeningOfGoods(record, rowsInWarehouses, member)
}

type SaveRequest = Pick<Call, 'data' | 'user' | 'member'>

export function addGoods(call: SaveRequest): StoredGoods {
  const record = { ...toStoredForm(call.data), ...createdBy(call), copiedId: undefined }
  const copied = goods.get(text(call.data.copiedId)) as StoredGoods | undefined
  if (copied && !seesCosts(call.member)) keepPurchasePrices(record, copied, 'unit')
  refuseForeignLimits(record, call, copied)
  checkUnique(record)
  const added = goods.add(record) as StoredGoods
  saveOpeningStock(added, call)
  return added
}

const isSameUnit = (one: GoodsUnit, other: GoodsUnit) => one.id === other.id && one.unit === other.unit

/** Refuses changes to how a goods in use is counted: by serial number, by colour and size, and in which basic unit. */
function refuseChangedCounting(record: Goods, stored: StoredGoods): void {
  if ((record.specialFunctionType ?? '') !== (stored.specialFunctionType ?? ''))
    throw new Refusal('商品已在单据中使用，不能更改序列号和颜色尺码')
  if (record.goodsNatureId !== stored.goodsNatureId || !isSameUnit(record.goodsManyNorms[0], stored.goodsManyNorms[0]))
    throw new Refusal('商品已在单据中使用，不能更改商品性质和基本单位')
}

/** Refuses to delete a unit in use or to change its size, because that would change recorded quantities. */
function refuseChangedUnits({ goodsManyNorms: rows }: Goods, { id: goodsId, goodsManyNorms }: StoredGoods): void {
  const sameUnit = ({ id }: GoodsUnit) => rows.find((row) => row.id === id)
  const changed = goodsManyNorms.filter((unit) => Number(sameUnit(unit)?.scale) !== Number(unit.scale))
  if (!changed.length) return
  const places = placesOfUnits(goodsId)
  const used = changed.find(({ id }) => places.has(id))
  if (!used) return
  const change = sameUnit(used) ? '更改换算比例，请另加一个单位' : '删除'
  throw new Refusal(`单位“${used.unit}”已在${places.get(used.id)}中使用，不能${change}`)
}

/**
 * Takes over the purchase prices of the stored or copied goods. For members who may not see them, since their pages send
 * none. Units are told apart by their id or, in a copy, by their name. A new one, or one of another size, gets a
 * converted price, as the page does with its other prices.
 */
function keepPurchasePrices(record: Goods, stored: StoredGoods, key: 'id' | 'unit' = 'id'): void {
  const [base, ...others] = record.goodsManyNorms
  const before = stored.goodsManyNorms
  const [formerBase] = before
  /** How many of the new basic units the former one holds, if that is now a box of them. */
  const size = Number(others.find(({ unit }) => unit === formerBase.unit)?.scale ?? 1)
  const convertedPrice = ({ scale }: GoodsUnit) =>
    priceOfUnit(before, { ...formerBase, scale: Number(scale) / size, presetBidPrice: undefined }, 'presetBidPrice')
  base.presetBidPrice = size === 1 ? formerBase.presetBidPrice : convertedPrice(base)
  for (const row of others) {
    const same = before.find((other) => other[key] === row[key] && Number(other.scale) * size === Number(row.scale))
    row.presetBidPrice = same ? same.presetBidPrice : convertedPrice(row)
  }
}

export function changeGoods(stored: StoredGoods, call: SaveRequest): StoredGoods {
  refuseOutdated(stored, call.data)
  const record = toStoredForm(call.data, stored)
  refuseForeignLimits(record, call, stored)
  if (!seesCosts(call.member)) keepPurchasePrices(record, stored)
  if (isUsed(stored)) refuseChangedCounting(record, stored)
  refuseChangedUnits(record, stored)
  checkUnique(record, stored.id)
  const changed = goods.change(stored.id, withNextRevision(stored, record, call.data)) as StoredGoods
  saveOpeningStock(changed, call)
  return changed
}
