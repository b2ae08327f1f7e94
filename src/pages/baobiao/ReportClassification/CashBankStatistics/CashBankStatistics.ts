/*
 * Lists the balance and movements of each cash or bank account over a period, with a total balance
 * from a second request.
 */
import { getAccountBookId } from '@/common/utils/session'
import { reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import { period } from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

const path = '/financialstatements/cashBankStatistics/countCashBankStatistics'

/**
 * `fixed` is a function, so the account book is looked up when it is called and not once at
 * import. The total's address is this path with `Total` appended.
 */
export default reportList({
  request: { method: 'POST', path, fixed: () => ({ hmxAccountBookId: getAccountBookId() }) },
  bar: [period('startDate', 'endDate')],
  card: {
    title: ['id_dictText'],
    figures: figures(`
      余额 balance price lead
      此前余额 beforeBalance price
      借方金额(增加) addCapital price wide
      贷方金额(减少) reduceCapital price wide`),
  },
  totals: { path: `${path}Total`, figures: figures('余额 balance price') },
  sortPicker: true,
  row: { page: `${reportFolder}/CashBankStatistics/DetailsOfCashBankStatistics`, params: (id) => ({ id }) },
})
