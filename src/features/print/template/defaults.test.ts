/*
 * Checks the templates that `addDefaultTemplate` builds from the field tables. Sample types fix
 * the title, the shown columns and the hidden goods section. A loop then stores, reads and alters
 * a template for each type, and the last test drops a column to make `isOutdated` report it.
 */
import { bill } from '@rules/print/fields'
import { expect, test } from 'vitest'
import { addDefaultTemplate, billList, isOutdated } from './defaults'
import { entriesOf, readTemplate, shownColumns } from './template'

test.each([
  ['销售出库单', '商品明细', '单价 数量 金额', false, false],
  ['调拨单变价调拨', '商品明细', '原成本价 数量 调拨金额', false, true],
  ['生产领料单', '商品明细', '单价 数量 金额', false, true],
  ['物流代付结算单', '核销付款明细', '单据类型 单据编号 应付金额', true, false],
  ['应付款减少', '单据明细', '收入名称 金额 摘要', true, false],
  ['发票信息按商品', '单据明细', '已开票金额 可开票金额 本次开票金额', true, false],
])('the default template of %s', (type, title, columns, withoutGoods, headIsList) => {
  const template = addDefaultTemplate(type)
  expect(template[4].title).toBe(title)
  expect(shownColumns(template).map(({ morenName }) => morenName)).toEqual(columns.split(' '))
  expect([template[3].hide, Array.isArray(template[2].columnData)]).toEqual([withoutGoods, headIsList])
})

test('every default template can be read back, is up to date, and shares no objects with the next one', () => {
  expect(billList.filter((type) => !bill[type])).toEqual(['库存上下限设置'])
  for (const type of [...billList, ...Object.keys(bill)]) {
    const template = addDefaultTemplate(type)
    const stored = JSON.stringify(template)
    expect(isOutdated(type, readTemplate(stored)!)).toBe(false)
    // Alters the nested entries of the first template. The second one equals the stored text only
    // if these entries were cloned from the shared tables.
    entriesOf(template[4]).forEach((column) => (column.morenState = false))
    entriesOf(template[3]).forEach((entry) => (entry.selected = false))
    expect(JSON.stringify(addDefaultTemplate(type))).toBe(stored)
  }
})

test('a template for a bill with goods is outdated if it has no remark column', () => {
  const template = addDefaultTemplate('销售出库单')
  // Leaves 单价, 数量 and 金额. The remark column is off by default, so it drops out.
  template[4].columnData = shownColumns(template)
  expect(isOutdated('销售出库单', template)).toBe(true)
})
