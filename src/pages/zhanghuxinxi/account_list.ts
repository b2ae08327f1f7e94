import { recordList } from '@/common/record/pages'
import { moneyAccounts } from '@/common/record/moneyAccounts'

export default recordList(moneyAccounts)
