import { goodsState } from '@rules/states'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { inRequestTransaction } from '../../access/requestTransaction'
import { anyMember, Refusal, Success, text, type Call, type Routes } from '../../core/api'
import { sql } from '../../core/database'
import { storePicture, storedPicture } from '../../core/files'
import { field, read } from '../../core/input'
import { readInOtherThread, withinLimit } from '../../core/longWork'
import { attributes, attributesOf } from '../../records/attributes'
import { goods, shownGoods, units, type StoredGoods } from '../../records/goods'
import { warehouses } from '../../records/warehouses'
import { candidateFinder, choicesIn, goodsMatcher, type Match } from './matching'
import { restoreBlanks } from './nameMasking'
import { textInPicture } from './pictures'
import { readOrder, stylesOf } from './readOrder'

/** Requests to read an order from a text or a picture, and to find the goods that its rows mean. */

const longestOrder = 2000
const longestTextInPicture = 6000
const mostRows = 300
const tooLong = '识别时间太长，请把内容分成几段，分次识别'

/** What is needed to find a goods by its name. */
interface CatalogueEntry {
  id: string
  /** With its size or strength (规格), since orders name it, too: 阿莫西林胶囊 0.5g*24粒. */
  goodsName: string
  specs: string
  /** The name alone, the number of the goods and its barcodes. */
  codes: string[]
  /** The colours and the sizes that are chosen on the bill. */
  choices: string[][]
}

/**
 * The catalogue of the latest request. While it is unchanged, the same array is returned, so that its search index is
 * reused.
 */
let cached: { source: string; entries: CatalogueEntry[] } = { source: '', entries: [] }

/** All goods in use. SQLite extracts the few fields, since parsing a large number of whole records would be slow. */
function catalogue(): CatalogueEntry[] {
  const { rows } = sql(`
    SELECT json_group_array(json_array(CAST(id AS TEXT), doc ->> '$.goodsName', coalesce(doc ->> '$.specs', ''),
      coalesce(doc ->> '$.goodsNumber', '') || ' ' || coalesce(doc ->> '$.barCodes', ''),
      coalesce(doc ->> '$.specialFunctionColorId', '') || ' ' || coalesce(doc ->> '$.specialFunctionSizeId', ''))) AS rows
    FROM goods WHERE doc ->> '$.disabledStatus' = ?`).get(goodsState.on) as { rows: string }
  const attributeValues = attributes.find().map(({ id, attributeValue }) => [id, attributeValue] as const)
  const source = rows + JSON.stringify(attributeValues)
  if (source === cached.source) return cached.entries
  const nameOf = new Map(attributeValues)
  const entries = (JSON.parse(rows) as string[][]).map(([id, goodsName, specs, codes, choices]) => ({
    id,
    goodsName: goodsName.includes(specs) ? goodsName : `${goodsName} ${specs}`,
    specs,
    codes: [goodsName, ...codes.split(' ').filter(Boolean)],
    choices: choices.split(' ').flatMap((list) => {
      const values = list.split(',').flatMap((choice) => nameOf.get(choice) ?? [])
      return values.length ? [values] : []
    }),
  }))
  cached = { source, entries }
  return entries
}

/**
 * The colour and the size that a name surely means: those that it contains beside the name of the goods, or else the only
 * one that the goods has. Undefined if one of them is not known.
 */
function colorSizeIn(name: string, { goods: [match], isSure }: Match<CatalogueEntry>) {
  if (!isSure || !match.choices.length) return undefined
  const { id: goodsId, specialFunctionColorId, specialFunctionSizeId } = goods.get(match.id) as StoredGoods
  const offered = [specialFunctionColorId, specialFunctionSizeId].map((ids) => attributesOf(ids))
  // 小白鞋 L names no colour.
  const [named, inOwnName] = [name, match.goodsName].map((text) => choicesIn(text, match))
  const [color, size] = offered.map((values, index) => {
    if (named[index] === inOwnName[index]) return values.length === 1 ? values[0] : undefined
    return values.find(({ attributeValue }) => attributeValue === named[index])
  })
  if (!color || !size) return undefined
  const [colorName, sizeName] = [color.attributeValue, size.attributeValue]
  return { goodsId, colorId: color.id, colorName, sizeId: size.id, sizeName }
}

function readRows(order: string, restore = (text: string, _names: string[]) => text): RecognisedRow[] {
  const unitNames = units.find().map(({ unitName }) => text(unitName))
  const entries = catalogue()
  const withoutSpecs = entries.map((entry) => ({ ...entry, goodsName: entry.codes[0] }))
  const names = [...new Set([...entries, ...withoutSpecs].map(({ goodsName }) => goodsName))]
  // Colours have the type 1, sizes 2.
  const choices = ['1', '2'].map((attributeType) =>
    attributes.find({ attributeType }).map(({ attributeValue }) => attributeValue),
  )
  const matchOf = goodsMatcher(entries)
  function unitsOf(name: string) {
    const { goods: matches, isSure } = matchOf(name)
    return isSure ? (goods.get(matches[0].id) as StoredGoods).goodsManyNorms : []
  }
  const scaleOf = (name: string, unit: string) => Number(unitsOf(name).find((row) => row.unit === unit)?.scale)
  function usualPrices(name: string, unit: string): number[] {
    const priced = unitsOf(name).find((row) => !unit || row.unit === unit)
    return [priced?.retailPrice, priced?.presetPriceOne, priced?.presetPriceTwo]
      .map(Number)
      .filter((price) => price > 0)
  }
  const codes = entries.flatMap((entry) => entry.codes)
  const styles = stylesOf(withoutSpecs)
  const vocabulary = { names, units: unitNames, codes, choices, styles, matchOf, usualPrices, scaleOf }
  const rows = withinLimit(() => readOrder(restore(order, names), vocabulary), tooLong)
  return rows.map((row) => {
    const match = matchOf(row.goodsName)
    const [{ choices, goodsName }] = match.isSure ? match.goods : [{ choices: [], goodsName: '' }]
    // Unless both are known, colour and size are chosen on the bill. The remark keeps what the customer has written.
    const isChosenOnBill = choices.length && !goodsName.startsWith(row.goodsName) && !colorSizeIn(row.goodsName, match)
    return isChosenOnBill ? { ...row, remark: `${row.goodsName} ${row.remark}`.trim() } : row
  })
}

/**
 * The rows of an order, with its text, by which the user checks them. Refuses an order without rows, so that the page keeps
 * the rows that it already shows.
 */
function analysis(order: string, items: RecognisedRow[]) {
  if (!items.length) throw new Refusal('没有识别到商品和数量')
  if (items.length > mostRows) throw new Refusal(`一次最多识别${mostRows}种商品`)
  return { items, text: order.trim() }
}

function analyseText({ data }: Call) {
  readInOtherThread()
  const { param } = read({ param: field.text('订货内容', longestOrder) }, data)
  return analysis(param, readRows(param))
}

async function analysePicture(call: Call) {
  const content = call.found ?? (await textInPicture(storedPicture(text(call.data.imageUrl))))
  if (!content.trim()) throw new Refusal('图片中没有找到文字')
  if (content.length > longestTextInPicture)
    throw new Refusal(`图片中的文字不能超过${longestTextInPicture}个字，请裁剪到商品区域后再试`)
  readInOtherThread(content)
  return analysis(
    content,
    inRequestTransaction(call, () => readRows(content, restoreBlanks)),
  )
}

const search = {
  goodsNameList: field.list('商品', field.text('商品名称'), mostRows),
  storehouseId: field.id('仓库', warehouses),
}

function matchGoods({ data, member }: Call) {
  readInOtherThread()
  const { goodsNameList, storehouseId } = read(search, data)
  const entries = catalogue()
  const matchOf = goodsMatcher(entries)
  const candidatesFor = candidateFinder(entries, matchOf)
  const found = withinLimit(() => goodsNameList.map(candidatesFor), tooLong)
  return goodsNameList.map((goodsName, index) => ({
    goodsName,
    colorSize: colorSizeIn(goodsName, matchOf(goodsName)),
    list: found[index].map(({ id }) => shownGoods(goods.get(id) as StoredGoods, member, storehouseId)),
  }))
}

export default {
  'POST /gptAnalysis/textAnalysis': anyMember(analyseText),
  'POST /sys/common/uploadImageAI': anyMember(({ files, book }) => new Success(storePicture(files?.[0], book.id))),
  'GET /gptAnalysis/qwenvlAnalysis': anyMember(analysePicture),
  'POST /elasticsearch/aggregationsSearch': anyMember(matchGoods),
} satisfies Routes
