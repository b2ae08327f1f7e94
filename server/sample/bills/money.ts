/*
 * Writes money bills from a fixed table in which each row holds a bill kind, an interval in days
 * and a function that creates the fields particular to that bill. The day handler walks the table
 * in order, lays the created fields over a blank bill with a randomly picked member, saves it and,
 * except on the last day, audits it at once. Rows share one random sequence and read current
 * account balances, so the order of rows and days affects the amounts and accounts chosen.
 */
import { blankMoney, type AmountLine, type MoneyBill } from '@rules/bill/money'
import { billStatus } from '@rules/bill/types'
import { members } from '../../access/books'
import { changeStatus } from '../../bills/bill/commands'
import { saveBill } from '../../bills/bill/saving'
import { balance } from '../../ledger/entries'
import { costNames, costNameTypes } from '../../records/costNames'
import { moneyAccounts } from '../../records/moneyAccounts'
import { partners } from '../../records/partners'
import type { Day, SampleBills } from '../days'
import { seededRandom } from '../seededRandom'

/** Expenses such as rent, other income, transfers between accounts, and balance adjustments. */

type Amounts = Record<string, number>

/**
 * Sorted afresh on each call, richest account first, so a bill sees the balances left by the bills
 * before it.
 */
const accountsByBalance = () => moneyAccounts.find().sort((a, b) => balance('account', b.id) - balance('account', a.id))
const partner = (companyName: string) => ({ hmxCompanyId: partners.first({ companyName })!.id })

export default ((call) => {
  const { roll, pick } = seededRandom(41)
  const staff = members.find()
  const account = () => ({ bankId: accountsByBalance()[0].id })
  const line = (name: string, amount: number, subject = ''): AmountLine => ({
    id: '',
    subject,
    name,
    amount,
    remark: '',
  })

  // A cost name is looked up by name and type together and added only if missing, so later bills
  // with the same name reuse its id as the line's subject.
  const namedAmounts = (costNameType: string) => (amounts: Amounts) => ({
    ...account(),
    lines: Object.entries(amounts).map(([costName, amount]) => {
      const name = { costName, costNameType }
      return line(costName, amount, (costNames.first(name) ?? costNames.add(name)).id)
    }),
  })
  const [expenses, income] = [namedAmounts(costNameTypes.expense), namedAmounts(costNameTypes.income)]
  const correction = (remark: string, name: string, most: number) => ({ remark, lines: [line(name, 1 + roll(most))] })

  // Moves money from the richest account to the poorest. At least two accounts must exist, because
  // with one the list of others is empty and reading its last element fails.
  function accountTransfer() {
    const [from, ...others] = accountsByBalance()
    const { id, bankName } = others.at(-1)!
    return { bankId: from.id, fee: roll(3), lines: [line(bankName, 500 * (1 + roll(4)), id)] }
  }

  // The fields are functions so that rolls, balances and cost names are evaluated when a bill is
  // due, not when the table is built.
  const schedule: [kind: number, everyDays: number, createFields: () => Partial<MoneyBill>][] = [
    [27, 30, () => expenses({ 房租: 1800, 水电费: 180 + roll(1500) / 10 })],
    [27, 8, () => expenses({ [pick(['油费', '办公用品', '招待费'])]: 30 + roll(150) })],
    [27, 21, () => ({ ...expenses({ 装卸费: 105 + 10 * roll(9) }), ...partner('湖州恒通贸易'), rebate: 5 })],
    [28, 12, () => income({ [pick(['废品收入', '利息收入'])]: 20 + roll(900) / 10 })],
    [28, 25, () => ({ ...income({ 安装费: 100 + 20 * roll(10) }), ...partner('新港灯具店') })],
    [35, 15, accountTransfer],
    [19, 45, () => ({ ...account(), ...correction('盘点现金', '现金长款', 40) })],
    [20, 45, () => ({ ...account(), ...correction('盘点现金', '现金短款', 40) })],
    [21, 45, () => ({ ...partner('老街水暖店'), ...correction('对账后补记', '代垫运费', 200) })],
    [22, 45, () => ({ ...partner('老街水暖店'), ...correction('对账差额', '抹零', 20) })],
    [23, 45, () => ({ ...partner('海宁紧固件厂'), ...correction('对账后补记', '包装费', 150) })],
    [24, 45, () => ({ ...partner('海宁紧固件厂'), ...correction('季度返利', '返利', 200) })],
  ]

  /** On the last day there is a bill of every kind that is not audited, and on the day before an audited one. */
  return ({ daysLeft, timeAt }: Day) => {
    for (const [kind, everyDays, createFields] of schedule) {
      // A remainder of 1 makes the 30-day row due with 61, 31 and 1 days left. With 0 left the
      // check is bypassed, so no row is skipped.
      if (daysLeft && daysLeft % everyDays !== 1) continue
      const { id } = saveBill<MoneyBill>(
        call,
        kind,
        { ...blankMoney(), sysUserId: pick(staff).userId, ...createFields() },
        {},
        timeAt(17),
      )
      if (daysLeft) changeStatus(call, id, billStatus.audited, {}, timeAt(17))
    }
  }
}) satisfies SampleBills
