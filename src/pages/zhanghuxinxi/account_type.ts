import { categoryTree } from '@/common/record/pages'
import { accountTypes } from '@/common/record/moneyAccounts'

export default categoryTree(accountTypes)
