/*
 * Checks the path of columns from their text form to the stored layout, into a flat list for
 * editing and back into groups, and then the text of their values. The tests share `list` and
 * `formats`, so they must not change them.
 */
import { expect, test } from 'vitest'
import { columns, extensions, groups, placed } from './columns'
import { detailText, withExtensions } from './detailText'
import { figures } from './figures'
import { fits, flat, regrouped } from './layout'

const { list, formats } = groups(
  { props: 'about', label: '商品信息', columns: columns('商品编码 goodsNumber sortable\n成本 cost price off 90px') },
  { props: 'stock', label: '库存', show: true, columns: placed('数量 number number\n单价 price unitPrice', [1, 1]) },
  { props: 'extension', label: '扩展属性', columns: columns('', extensions.goods()) },
)

test('columns written as text get the form in which the account book stores them', () => {
  // The defaults of a column. `hidden` is spread after them and overrides both visibility flags,
  // as for the column marked `off`.
  const plain = { zidingyiName: '', morenState: true, zidingyiState: true, noModify: false }
  const hidden = { morenState: false, zidingyiState: false }
  expect(list.slice(0, 2)).toEqual([
    {
      props: 'about',
      label: '商品信息',
      subset: [
        { ...plain, props: 'goodsNumber', morenName: '商品编码', sortable: true },
        { ...plain, ...hidden, props: 'cost', morenName: '成本', cellWidth: '90px' },
      ],
    },
    {
      props: 'stock',
      label: '库存',
      show: true,
      subset: [
        { ...plain, props: 'number', morenName: '数量', id: '1', morenSort: 0, zidingyiSort: 1 },
        { ...plain, props: 'price', morenName: '单价', id: '2', morenSort: 1, zidingyiSort: 1 },
      ],
    },
  ])
  // The formats of all groups share one map by field. A column without a format, such as
  // `goodsNumber`, has no entry.
  expect(formats).toEqual({ cost: 'price', number: 'number', price: 'unitPrice' })
})

// Only the top level is counted: a group that lost a column still fits, and so do columns in
// reverse order, but a missing group or ungrouped column does not.
test('a stored layout fits only with the same number of groups or columns, whatever the groups contain', () => {
  const [about, stock, extension] = list
  const shorter = { ...about, subset: about.subset.slice(1) }
  expect(fits(structuredClone(list), list)).toBe(true)
  expect(fits([about, stock], list)).toBe(false)
  expect(fits([shorter, stock, extension], list)).toBe(true)
  expect(fits([...extension.subset].reverse(), extension.subset)).toBe(true)
  expect(fits(extension.subset.slice(1), extension.subset)).toBe(false)
})

test('edited columns go back into their groups, and a group without a visible one is not shown', () => {
  // Only `price` stays visible, so of the three groups just the one that contains it is shown.
  const edited = flat(list).map((column) => ({ ...column, zidingyiState: column.props === 'price' }))
  const groupsAgain = regrouped(edited, list)
  expect(groupsAgain).toMatchObject([{ show: false }, { show: true }, { show: false }])
  expect(flat(groupsAgain)).toEqual(edited)
  // Without groups, the layout only says how many columns to take: the edited ones are returned
  // although the layout holds others.
  expect(regrouped(edited.slice(2, 4), flat(list).slice(0, 2))).toEqual(edited.slice(2, 4))
})

test('figures are shown in their format, and hidden figures and extension fields unchanged', () => {
  // Both `orderExtendFields` and `extendFields` have a value with sort 1, and the one from
  // `extendFields` is shown. `number` is missing and gives 0.00 through its format, while
  // `unknown` has no format and stays empty.
  const record = withExtensions({
    cost: '******',
    price: 12.5,
    goodsExtendFields: [{ sort: 2, fieldValue: '春茶' }],
    orderExtendFields: [{ sort: 1, fieldValue: '早' }],
    extendFields: [{ sort: 1, fieldValue: '晚' }],
  })
  const shown = ['cost', 'price', 'number', 'goodsExtendField2', 'orderExtendField1', 'unknown']
  expect(shown.map((field) => detailText(record, field, formats[field]))).toEqual([
    '******',
    '12.50',
    '0.00',
    '春茶',
    '晚',
    '',
  ])
})

// The blank shifts the words: 合计 is read as the label and 金额 as the field, which leaves `allPrice`
// among the marks.
test('an unknown mark is refused, and so is a label that contains a blank', () => {
  expect(() => figures('金额 allPrice prise')).toThrow('"prise"')
  expect(() => columns('合计 金额 allPrice price')).toThrow('"allPrice"')
})
