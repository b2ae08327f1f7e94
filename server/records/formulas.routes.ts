/*
 * Serves the formulas that belong to a goods: any member can read them, while writing needs the
 * right checked by `mayWriteFormulas`. The name and the content are changed by separate requests,
 * both built by `change`, which reads just its own fields. Each write ends in `note`, which logs
 * it.
 */
import { may, mayInSomeBill } from '../access/books'
import { noteOperation } from '../access/operations'
import { allowedIf, anyMember, type Call, type Routes } from '../core/api'
import { field, read, type Description } from '../core/input'
import { formulas } from './formulas'
import { goods } from './goods'
import { refuseOutdated, withNextRevision, withTexts } from './masters'

const path = '/hmxGoodsExtendFormula/hmxGoodsExtendFormula'

const nameField = { name: field.required(field.text('公式名称'), '请输入公式名称') }
const goodsField = { goodsId: field.required(field.id('商品', goods), '请选择商品') }
const content = { formula: field.text('公式', 2000), formulaJson: field.json('公式内容', 20_000, Array.isArray) }
const existing = field.found('公式', formulas)

/** Whoever enters goods lines in bills, or edits goods, may write formulas. */
const mayWriteFormulas = ({ member }: Call) => mayInSomeBill(member, 'enter', 'edit') || may(member, '商品信息', 'edit')

/**
 * Returns the formula so that it can wrap a write. The write is evaluated as its argument, so one
 * that is refused leaves no entry in the log.
 */
function note(call: Call, type: string, formula: { name: string }) {
  noteOperation(call, { object: '计算公式', type, subject: formula.name })
  return formula
}

/** Changes these fields of a formula, unless somebody else has changed it since the page read it. */
const change = <Fields extends Description>(fields: Fields) =>
  allowedIf(mayWriteFormulas, (call) => {
    const { data } = call
    const stored = existing(data.id)
    // This comes before the fields are read and written, so an outdated page changes nothing.
    refuseOutdated(stored, data)
    return note(call, '修改', formulas.change(stored.id, withNextRevision(stored, read(fields, data), data)))
  })

export default {
  [`GET ${path}/list`]: anyMember(({ data }) =>
    formulas.find(read(goodsField, data)).map((formula) => withTexts(formula)),
  ),
  [`GET ${path}/queryById`]: anyMember(({ data }) => withTexts(existing(data.id))),
  [`POST ${path}/add`]: allowedIf(mayWriteFormulas, (call) =>
    note(call, '新增', formulas.add(read({ ...nameField, ...goodsField }, call.data))),
  ),
  [`PUT ${path}/updateName`]: change(nameField),
  [`PUT ${path}/updateFormula`]: change(content),
  [`DELETE ${path}/delete`]: allowedIf(mayWriteFormulas, (call) => {
    // Fetched before the removal, because the log entry still needs the name afterwards.
    const stored = existing(call.data.id)
    formulas.remove({ id: stored.id })
    note(call, '删除', stored)
  }),
} satisfies Routes
