import { blankMoney, type AmountLine, type MoneyBill } from '@rules/bill/money'
import { billStatus } from '@rules/bill/types'
import { members } from '../../access/books'
import { changeStatus } from '../../bills/commands'
import { saveBill } from '../../bills/saving'
import { balance } from '../../ledger/entries'
import { costNames, costNameTypes } from '../../records/costNames'
import { moneyAccounts } from '../../records/moneyAccounts'
import { partners } from '../../records/partners'
import type { Day, SampleBills } from '../days'
import { dice } from '../dice'

/** Rent and the like are paid, a little comes in on the side, money is moved, and now and then a balance is put right. */

type Amounts = Record<string, number>

const fullestFirst = () => moneyAccounts.find().sort((a, b) => balance('account', b.id) - balance('account', a.id))
const partner = (companyName: string) => ({ hmxCompanyId: partners.first({ companyName })!.id })

export default ((call) => {
  const { roll, pick } = dice(41)
  const staff = members.find()
  const account = () => ({ bankId: fullestFirst()[0].id })
  const line = (name: string, amount: number, subject = ''): AmountLine => ({
    id: '',
    subject,
    name,
    amount,
    remark: '',
  })

  const named = (costNameType: string) => (amounts: Amounts) => ({
    ...account(),
    lines: Object.entries(amounts).map(([costName, amount]) => {
      const name = { costName, costNameType }
      return line(costName, amount, (costNames.first(name) ?? costNames.add(name)).id)
    }),
  })
  const [spending, earning] = [named(costNameTypes.expense), named(costNameTypes.income)]
  const correcting = (remark: string, name: string, most: number) => ({ remark, lines: [line(name, 1 + roll(most))] })

  function transferring() {
    const [from, ...others] = fullestFirst()
    const { id, bankName } = others.at(-1)!
    return { bankId: from.id, fee: roll(3), lines: [line(bankName, 500 * (1 + roll(4)), id)] }
  }

  const plans: [kind: number, everyDays: number, make: () => Partial<MoneyBill>][] = [
    [27, 30, () => spending({ 房租: 1800, 水电费: 180 + roll(1500) / 10 })],
    [27, 8, () => spending({ [pick(['油费', '办公用品', '招待费'])]: 30 + roll(150) })],
    [27, 21, () => ({ ...spending({ 装卸费: 105 + 10 * roll(9) }), ...partner('湖州恒通贸易'), rebate: 5 })],
    [28, 12, () => earning({ [pick(['废品收入', '利息收入'])]: 20 + roll(900) / 10 })],
    [28, 25, () => ({ ...earning({ 安装费: 100 + 20 * roll(10) }), ...partner('新港灯具店') })],
    [35, 15, transferring],
    [19, 45, () => ({ ...account(), ...correcting('盘点现金', '现金长款', 40) })],
    [20, 45, () => ({ ...account(), ...correcting('盘点现金', '现金短款', 40) })],
    [21, 45, () => ({ ...partner('老街水暖店'), ...correcting('对账后补记', '代垫运费', 200) })],
    [22, 45, () => ({ ...partner('老街水暖店'), ...correcting('对账差额', '抹零', 20) })],
    [23, 45, () => ({ ...partner('海宁紧固件厂'), ...correcting('对账后补记', '包装费', 150) })],
    [24, 45, () => ({ ...partner('海宁紧固件厂'), ...correcting('季度返利', '返利', 200) })],
  ]

  /** Those of the last day still wait; the day before has an audited one of each. */
  return ({ left, at }: Day) => {
    for (const [kind, everyDays, make] of plans) {
      if (left && left % everyDays !== 1) continue
      const { id } = saveBill<MoneyBill>(
        call,
        kind,
        { ...blankMoney(), sysUserId: pick(staff).userId, ...make() },
        {},
        at(17),
      )
      if (left) changeStatus(call, id, billStatus.audited, {}, at(17))
    }
  }
}) satisfies SampleBills
