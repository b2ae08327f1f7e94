/*
 * Adds an account type for each key of the table, then its accounts, which need the id of the new
 * type.
 */
import { accountState, inUse } from '@rules/states'
import { accountTypes, moneyAccounts } from '../records/moneyAccounts'

/**
 * Each `bankName` is also a key of `accountBalances` in openings.ts, which looks the account up by
 * it, so both must change together.
 */
const accountsByType: Record<string, { bankName: string; openBank?: string; openMan?: string; account?: string }[]> = {
  现金: [{ bankName: '门店现金' }],
  银行账户: [
    { bankName: '对公基本户', openBank: '文三路支行', openMan: '青禾五金批发', account: '33010000000012345' },
    { bankName: '货款专户', openBank: '城北支行', openMan: '青禾五金批发', account: '33010000000067890' },
  ],
  网络收款: [{ bankName: '扫码收款' }],
}

export function sampleMoneyAccounts(): void {
  for (const [typeName, accounts] of Object.entries(accountsByType)) {
    const bankType = accountTypes.add({ pid: '0', typeName }).id
    for (const account of accounts) {
      // Gives 1 for the account with this name and 0 for the others.
      const defaultFlag = Number(account.bankName === '对公基本户')
      moneyAccounts.add({ ...account, bankType, moneyType: '1', defaultFlag, ...inUse(accountState) })
    }
  }
}
