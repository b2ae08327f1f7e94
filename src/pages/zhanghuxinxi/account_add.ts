import { recordEditor } from '@/common/record/pages'
import { moneyAccounts } from '@/common/record/moneyAccounts'

export default recordEditor(moneyAccounts)
