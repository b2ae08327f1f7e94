/*
 * Defines the stored fields of carriers and turns their opening amounts into ledger entries. The
 * amounts are kept in the record as entered, and converted to whole millionths only for the
 * entries.
 */
import { text } from '../core/api'
import { collection, type Stored } from '../core/collection'
import { field } from '../core/input'
import type { Entry, Ledger } from '../ledger/entries'
import { toUnits } from '../ledger/units'
import { textFields, type RecordWith } from './masters'

/** The companies that carry goods, and collect money for the business. */

export const carrierFields = {
  ...textFields({ expressName: '公司名称', expressAbbreviation: '公司简称', pinyinCode: '拼音编码' }),
  ...textFields({ expressAddress: '地址', userName: '联系人', expressLandline: '联系电话', expressPhone: '手机' }),
  ...textFields({ bankName: '开户银行', bankNumber: '账号', remark: '备注' }),
  startCollectPrice: field.money('期初应收款'),
  startPayPrice: field.money('期初应付款'),
}

export type Carrier = RecordWith<typeof carrierFields, 'expressName'>

export const carriers = collection<Carrier>(
  'carrier',
  ['expressStatus', 'expressName'],
  ['expressName', 'expressAbbreviation', 'pinyinCode', 'expressAddress', 'userName'],
)

/**
 * The order matters: carrierOpenings pairs the ledgers with its amounts by position, receivable
 * first. A startPayPrice of 9 alone gives an entry of 0 for carrierReceivable and one of 9,000,000
 * for carrierPayable.
 */
export const carrierLedgers: Ledger[] = ['carrierReceivable', 'carrierPayable']

/** The opening receivable and payable of a carrier. */
export const carrierOpenings = ({ id, startCollectPrice = 0, startPayPrice = 0 }: Carrier & Stored): Entry[] =>
  [startCollectPrice, startPayPrice].map((amount, index) => ({
    ledger: carrierLedgers[index],
    subject: id,
    reason: 'bill',
    amount: toUnits(amount),
  }))

export const carrierName = (id: unknown) => text(carriers.get(id)?.expressName)
