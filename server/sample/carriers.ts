/*
 * Adds four carriers whose phone numbers and starting amounts follow from their place in the list,
 * so each run gives the same ones.
 */
import { carrierState, inUse } from '@rules/states'
import { carriers } from '../records/carriers'

const companies: [name: string, short: string, contact: string, address: string][] = [
  ['钱江专线货运部', '钱江货运', '范建军', '杭州市拱墅区石祥路货运市场12号'],
  ['浙北零担托运站', '浙北托运', '俞阿根', '杭州市余杭区良渚物流园3幢'],
  ['城西同城配送队', '同城配送', '柳小燕', '杭州市西湖区古墩路208号'],
  ['义乌永康往返专线', '义永专线', '金志勇', '杭州市萧山区新街货运站26号'],
]

/**
 * `startPayPrice` is 180 times the index at odd indexes and 0 at even ones: 0, 180, 0 and 540.
 */
export function sampleCarriers(): void {
  companies.forEach(([expressName, expressAbbreviation, userName, expressAddress], index) =>
    carriers.add({
      expressName,
      expressAbbreviation,
      userName,
      expressAddress,
      expressPhone: `137${57200000 + index * 2417}`,
      expressLandline: `0571-${86100000 + index * 1309}`,
      startPayPrice: index % 2 ? 180 * index : 0,
      ...inUse(carrierState),
    }),
  )
}
