import { goodsState } from '@rules/states'
import type { RecognisedRow } from '@rules/order'
import { workFor } from '../../access/work'
import { anyMember, Refusal, Success, text, type Call, type Routes } from '../../core/api'
import { sql } from '../../core/database'
import { keepPicture, keptPicture } from '../../core/files'
import { field, read } from '../../core/input'
import { attributes } from '../../records/attributes'
import { goods, shownGoods, units, type StoredGoods } from '../../records/goods'
import { warehouses } from '../../records/warehouses'
import { matcher, meanings } from './matching'
import { restoreBlanks } from './names'
import { textInPicture } from './pictures'
import { readOrder } from './reading'

/** Orders that come as text or as a picture, and the goods that their rows may mean. */

const longestOrder = 2000
const mostRows = 300

interface Offered {
  id: string
  goodsName: string
  specs: string
  codes: string[]
  choices: string[]
}

/** The goods of the latest order. While they stay the same, what has been worked out about them is kept. */
let latest: { written: string; offered: Offered[] } = { written: '', offered: [] }

/** Of the goods in use only what they are found by, so that a large catalogue is read quickly. */
function catalogue(): Offered[] {
  const { rows } = sql(`
    SELECT json_group_array(json_array(CAST(id AS TEXT), doc ->> '$.goodsName', coalesce(doc ->> '$.specs', ''),
      coalesce(doc ->> '$.goodsNumber', '') || ' ' || coalesce(doc ->> '$.barCodes', ''),
      coalesce(doc ->> '$.specialFunctionColorId', '') || ',' || coalesce(doc ->> '$.specialFunctionSizeId', ''))) AS rows
    FROM goods WHERE doc ->> '$.disabledStatus' = ?`).get(goodsState.on) as { rows: string }
  const chosen = attributes.find().map(({ id, attributeValue }) => [id, attributeValue] as const)
  const written = rows + JSON.stringify(chosen)
  if (written === latest.written) return latest.offered
  const nameOf = new Map(chosen)
  const offered = (JSON.parse(rows) as string[][]).map(([id, goodsName, specs, codes, choices]) => ({
    id,
    goodsName,
    specs,
    codes: codes.split(' ').filter(Boolean),
    choices: choices.split(',').flatMap((choice) => nameOf.get(choice) ?? []),
  }))
  latest = { written, offered }
  return offered
}

function rowsIn(order: string, restore = (text: string, _names: string[]) => text): RecognisedRow[] {
  const offered = catalogue()
  const names = offered.map(({ goodsName }) => goodsName)
  const meaningOf = meanings(offered)
  const ownUnits = units.find().map(({ unitName }) => text(unitName))
  return readOrder(restore(order, names), { names, units: ownUnits, meaningOf }).map((row) => {
    const { goods: meant, isSure } = meaningOf(row.goodsName)
    // Such colours and sizes are chosen on the bill; until then the remark keeps what the order says of them.
    const isChosen = isSure && meant[0].choices.length && row.goodsName !== meant[0].goodsName
    return isChosen ? { ...row, remark: `${row.goodsName} ${row.remark}`.trim() } : row
  })
}

/** An order without rows is refused, so that what was recognised before stays. */
function analysis(items: RecognisedRow[]) {
  if (!items.length) throw new Refusal('没有识别到商品和数量')
  if (items.length > mostRows) throw new Refusal(`一次最多识别${mostRows}种商品`)
  return { items }
}

function analyseText({ data }: Call) {
  const { param } = read({ param: field.text('订货内容', longestOrder) }, data)
  return analysis(rowsIn(param))
}

async function analysePicture(call: Call) {
  const written = await textInPicture(keptPicture(text(call.data.imageUrl)))
  if (!written.trim()) throw new Refusal('图片中没有找到文字')
  return analysis(workFor(call, () => rowsIn(written, restoreBlanks)))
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
    list: candidatesFor(goodsName).map(({ id }) => shownGoods(goods.get(id) as StoredGoods, member, storehouseId)),
  }))
}

export default {
  'POST /gptAnalysis/textAnalysis': anyMember(analyseText),
  'POST /sys/common/uploadImageAI': anyMember(({ files, book }) => new Success(keepPicture(files?.[0], book.id))),
  'GET /gptAnalysis/qwenvlAnalysis': anyMember(analysePicture),
  'POST /elasticsearch/aggregationsSearch': anyMember(matchGoods),
} satisfies Routes
