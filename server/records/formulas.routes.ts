import { may, mayInSomeBill } from '../access/books'
import { allowedIf, anyMember, type Call, type Routes } from '../core/api'
import { field, read } from '../core/input'
import { formulas } from './formulas'
import { goods } from './goods'

const path = '/hmxGoodsExtendFormula/hmxGoodsExtendFormula'

const nameField = { name: field.required(field.text('公式名称'), '请输入公式名称') }
const goodsField = { goodsId: field.required(field.id('商品', goods), '请选择商品') }
const content = { formula: field.text('公式', 2000), formulaJson: field.json('公式内容', 20_000, Array.isArray) }
const existing = field.found('公式', formulas)

/** Whoever enters goods lines in bills, or edits goods, may write formulas. */
const mayWriteFormulas = ({ member }: Call) => mayInSomeBill(member, 'enter', 'edit') || may(member, '商品信息', 'edit')

export default {
  [`GET ${path}/list`]: anyMember(({ data }) => formulas.find(read(goodsField, data))),
  [`GET ${path}/queryById`]: anyMember(({ data }) => existing(data.id)),
  [`POST ${path}/add`]: allowedIf(mayWriteFormulas, ({ data }) =>
    formulas.add(read({ ...nameField, ...goodsField }, data)),
  ),
  [`PUT ${path}/updateName`]: allowedIf(mayWriteFormulas, ({ data }) =>
    formulas.change(existing(data.id).id, read(nameField, data)),
  ),
  [`PUT ${path}/updateFormula`]: allowedIf(mayWriteFormulas, ({ data }) =>
    formulas.change(existing(data.id).id, read(content, data)),
  ),
  [`DELETE ${path}/delete`]: allowedIf(mayWriteFormulas, ({ data }) => formulas.remove({ id: existing(data.id).id })),
} satisfies Routes
