/*
 * Stores the wording that two customers use for certain goods. Partners and goods are looked up by
 * exact name, so `samplePartners` and `sampleGoods` have to run earlier.
 */
import { goods } from '../records/goods'
import { savePartnerCode } from '../records/partnerCodes'
import { partners } from '../records/partners'

/** The names, numbers and units that customers use for goods of the sample business. */
const codes: Record<string, [goodsName: string, theirName: string, theirNumber: string, theirUnit: string][]> = {
  滨江建筑劳务队: [
    ['圆钉 75mm', '三寸铁钉', 'CL-0412', '公斤'],
    ['麻花钻头 3mm', '直柄钻头 φ3', 'GJ-1103', '支'],
  ],
  老街水暖店: [['PPR热水管 20×2.8', '四分热水管', 'SN-020', '根']],
}

export function samplePartnerCodes(): void {
  for (const [companyName, entries] of Object.entries(codes)) {
    // The `!` only silences the type checker: a name that matches no partner throws on `.id`.
    const companyId = partners.first({ companyName })!.id
    for (const [goodsName, outerGoodsName, outerGoodsNumber, outerGoodsUnit] of entries)
      savePartnerCode({
        companyId,
        goodsId: goods.first({ goodsName })!.id,
        outerGoodsName,
        outerGoodsNumber,
        outerGoodsUnit,
      })
  }
}
