/*
 * Builds two sample settlements from one factory, which puts the character of the way into the
 * labels and derives columns and lines from the same names.
 */
import type { LocalColumn } from '@/features/columns/localColumn'

/** The data of the two sample settlements: a collection and a payment. */

const sample = (way: '收' | '付', folder: string, types: string[]) => {
  const amounts = [`应${way}金额`, '当前已结销', '当前剩余金额', `本次${way}款金额`]
  const names = [`应${way}款类型`, '经手人', ...amounts, '备注', '计划结算日期', '物流单号']
  // Paired with `names` by position, so both lists must keep the same order and length: the sixth
  // value, 2500.00, lands under `本次收款金额`.
  const values = [
    `销售应${way}款`,
    '陈立',
    '3000.00',
    '500.00',
    '2500.00',
    '2500.00',
    '月结',
    '2021-12-15',
    'YD20210815',
  ]
  const line = (date: string, number: string) => ({
    date,
    number,
    values: Object.fromEntries(names.map((name, index) => [name, values[index]])),
  })
  return {
    way,
    types,
    storageKey: `${folder}LiePeiZhi`,
    columnPage: `/pages/${folder}/${folder}LiePeiZhi`,
    columns: names.map((name, index): LocalColumn => ({
      id: String(11 + index),
      name,
      newName: '',
      isShow: true,
      isdisabled: amounts.includes(name),
    })),
    // Builds new lines on each call, so changing one result leaves the next untouched.
    lines: () => [line('2021-08-15', 'XSCKD-20210815-0001'), line('2021-08-16', 'XSCKD-20210815-0222')],
    /** Changes the amount of an account when the user leaves its field. */
    leftAmount: (typed: string) => typed,
  }
}

export type SampleSettlement = ReturnType<typeof sample>

export const sampleCollection = sample('收', 'shouKuanJieSuanDan', ['收款结算', '客户预付款', '销售退款'])

export const samplePayment: SampleSettlement = {
  ...sample('付', 'fuKuanJieSuanDan', ['付款结算', '采购预付款', '采购退款']),
  // Gives two decimals: `12.5` becomes `12.50`, and an emptied field `0.00`.
  leftAmount: (typed) => Number(typed).toFixed(2),
}
