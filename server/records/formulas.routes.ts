import { Refusal, text, type Call, type Routes } from '../core/api'
import { may, mayInSomeBill } from '../access/books'
import { collection } from '../core/collection'
import { goods } from './goods'
import { inBook, written, type Master } from './masters'

/** The calculation formulas of goods. */

export const formulas = collection<Master>('formula', ['hmxAccountBookId,goodsId'])
const path = '/hmxGoodsExtendFormula/hmxGoodsExtendFormula'

function named({ name }: Call['data']): string {
  if (!text(name).trim()) throw new Refusal('请输入公式名称')
  return text(name).trim()
}

/** What the pages will work with when they read the formula again. */
function readable(formulaJson: unknown): string {
  try {
    if (Array.isArray(JSON.parse(text(formulaJson)))) return text(formulaJson)
  } catch {
    // Told below.
  }
  throw new Refusal('公式内容无法识别')
}

/** Formulas are written where goods are entered. */
const writes = (answer: (call: Call) => unknown) => (call: Call) => {
  const { member } = call
  if (!mayInSomeBill(member, 'enter', 'edit') && !may(member, '商品信息', 'edit')) throw new Refusal('没有权限！')
  return answer(call)
}

export default {
  [`GET ${path}/list`]: ({ data, book }) => formulas.find({ hmxAccountBookId: book.id, goodsId: text(data.goodsId) }),
  [`GET ${path}/queryById`]: (call) => inBook(formulas, call, call.data.id),
  [`POST ${path}/add`]: writes((call) =>
    formulas.add({
      name: named(call.data),
      goodsId: inBook(goods, call, call.data.goodsId).id,
      hmxAccountBookId: call.book.id,
    }),
  ),
  [`PUT ${path}/updateName`]: writes((call) =>
    formulas.change(inBook(formulas, call, call.data.id).id, { name: named(call.data) }),
  ),
  [`PUT ${path}/updateFormula`]: writes((call) => {
    const { formula } = written(call.data)
    const formulaJson = readable(call.data.formulaJson)
    return formulas.change(inBook(formulas, call, call.data.id).id, { formula: text(formula), formulaJson })
  }),
  [`DELETE ${path}/delete`]: writes((call) => formulas.remove({ id: inBook(formulas, call, call.data.id).id })),
} satisfies Routes as Routes
