import { goodsState } from '@rules/states'
import type { RecognisedRow } from '@rules/order'
import { workFor } from '../../access/work'
import { anyMember, Refusal, Said, text, type Call, type Routes } from '../../core/api'
import { sql } from '../../core/database'
import { keepPicture, keptPicture } from '../../core/files'
import { field, read } from '../../core/input'
import { goods, shownGoods, units, type KeptGoods } from '../../records/goods'
import { warehouses } from '../../records/warehouses'
import { matcher } from './matching'
import { restoreBlanks } from './names'
import { textInPicture } from './pictures'
import { readOrder, type Vocabulary } from './reading'

/** Orders that come as text or as a picture, and the goods that their rows may mean. */

const longestOrder = 2000
const mostRows = 300

/** Of the goods in use only what they are found by, so that a large catalogue is read quickly. */
function catalogue() {
  const rows = sql(`
    SELECT CAST(id AS TEXT) AS id, doc ->> '$.goodsName' AS goodsName, coalesce(doc ->> '$.specs', '') AS specs,
      coalesce(doc ->> '$.goodsNumber', '') || ' ' || coalesce(doc ->> '$.barCodes', '') AS codes
    FROM goods WHERE doc ->> '$.disabledStatus' = ?`).all(goodsState.on) as Record<
    'id' | 'goodsName' | 'specs' | 'codes',
    string
  >[]
  return rows.map((row) => ({ ...row, codes: row.codes.split(' ').filter(Boolean) }))
}

const vocabulary = (): Vocabulary => ({
  names: catalogue().map(({ goodsName }) => goodsName),
  units: units.find().map(({ unitName }) => text(unitName)),
})

/** An order without rows is refused, so that what was recognised before stays. */
function analysis(items: RecognisedRow[]) {
  if (!items.length) throw new Refusal('没有识别到商品和数量')
  if (items.length > mostRows) throw new Refusal(`一次最多识别${mostRows}种商品`)
  return { items }
}

function analyseText({ data }: Call) {
  const { param } = read({ param: field.text('订货内容', longestOrder) }, data)
  return analysis(readOrder(param, vocabulary()))
}

async function analysePicture(call: Call) {
  const written = await textInPicture(keptPicture(text(call.data.imageUrl)))
  if (!written.trim()) throw new Refusal('图片中没有找到文字')
  const known = workFor(call, vocabulary)
  return analysis(readOrder(restoreBlanks(written, known.names), known))
}

const search = {
  goodsNameList: field.list('商品', field.text('商品名称'), mostRows),
  storehouseId: field.id('仓库', warehouses),
}

function matchGoods({ data, member }: Call) {
  const { goodsNameList, storehouseId } = read(search, data)
  const candidatesFor = matcher(catalogue())
  return goodsNameList.map((goodsName) => ({
    goodsName,
    list: candidatesFor(goodsName).map(({ id }) => shownGoods(goods.get(id) as KeptGoods, member, storehouseId)),
  }))
}

export default {
  'POST /gptAnalysis/textAnalysis': anyMember(analyseText),
  'POST /sys/common/uploadImageAI': anyMember(({ files, book }) => new Said(keepPicture(files?.[0], book.id))),
  'GET /gptAnalysis/qwenvlAnalysis': anyMember(analysePicture),
  'POST /elasticsearch/aggregationsSearch': anyMember(matchGoods),
} satisfies Routes
