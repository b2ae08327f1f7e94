/** The name of a province or a city as it is often written in addresses, for example 吉林 for 吉林省. */
export const shortRegion = (name: string) => name.replace(/(省|市|(壮族|回族|维吾尔)?自治区|特别行政区)$/, '')

/** Regions that only group those below them. Addresses leave them out, as in 北京市朝阳区 and 海南省文昌市. */
const isGroup = (region: string) => /^(市辖区|县|(省|自治区)直辖县.*)$/.test(region)

/** Whether the address begins with these regions. All but the last one can be shortened. */
function beginsWith(address: string, [region, ...below]: string[]): boolean {
  const rest = address.trimStart()
  const written = [region, ...(below.length ? [shortRegion(region)] : [])].find((name) => rest.startsWith(name))
  if (written) return !below.length || beginsWith(rest.slice(written.length), below)
  return isGroup(region) && below.length > 0 && beginsWith(rest, below)
}

type Address = Partial<Record<'provinceName' | 'cityName' | 'countyName' | 'address', string | null>>

/** The address with its region. A pasted address often begins with regions itself, which are not repeated. */
export function fullAddress({ provinceName, cityName, countyName, address }: Address): string {
  const [regions, street] = [
    [provinceName, cityName, countyName].filter((name) => name != null && name !== ''),
    address,
  ]
  const repeated = regions.findIndex((_, place) => beginsWith(street ?? '', regions.slice(place) as string[]))
  const missing = (repeated < 0 ? regions : regions.slice(0, repeated)) as string[]
  return [...missing.filter((region) => !isGroup(region)), street].join('')
}
