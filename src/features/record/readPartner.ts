/*
 * Splits a pasted line at commas of either width, takes the last part as the address and looks up
 * its region codes and names, which are added only if that lookup succeeds.
 */
import { getAreaByAddress } from '@/common/utils/Area'
import type { MasterRecord } from './recordKind'

/** Reads a pasted line such as "company，contact，mobile，address" into the fields of a partner. */
export function readPartner(pasted: string): MasterRecord {
  const parts = pasted.split(/[,，]/)
  const address = parts.at(-1)!
  const [companyName, companyUserName, phone] = parts
  const partner: MasterRecord = parts.length > 1 ? { companyName } : {}
  if (parts.length === 4) {
    partner.companyUserName = companyUserName
    // Eleven characters count as a mobile number, any other length as a landline.
    partner[phone.length === 11 ? 'companyPhone' : 'companyLandline'] = phone
  }
  // A line that ends in a comma has an empty last part, so no region is looked up.
  if (!address) return partner

  const { type, code = [], name = [] } = getAreaByAddress(address)
  if (type !== 'success') return { ...partner, address }
  const [provinceCode, cityCode, countyCode = ''] = code
  const [provinceName, cityName, countyName = ''] = name
  return { ...partner, address, provinceCode, cityCode, countyCode, provinceName, cityName, countyName }
}
