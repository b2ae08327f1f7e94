import { recordView } from '@/common/record/pages'
import { moneyAccounts } from '@/common/record/moneyAccounts'

export default recordView(moneyAccounts)
