import { storage } from '@/platform/storage'
import { areaList } from '@vant/area-data'
import { shortRegion } from './address'

/** The provinces, cities and counties of China. The table is large: import this file only on pages that need it. */

/** The code of a region, or of the country, with the codes and names that lie directly below it. */
type RegionTable = Record<string, Record<string, string>>
const country = '86'

interface Region {
  id: string
  text: string
  pid: string
  /** 1 province, 2 city, 3 county */
  index: number
}

interface RegionNode extends Region {
  children?: RegionNode[]
}

interface RegionLookup {
  type: 'success' | 'warning' | 'error'
  code?: string[]
  name?: string[]
  message: string
}

/** The name of a region as it is often written in addresses. Counties are not shortened. */
const shortName = ({ text, index }: Region) => (index < 3 ? shortRegion(text) : text)

/**
 * Finds the region that is named first in an address, because streets at its end can have the names of cities. If two
 * names begin at the same place, the longer one counts.
 */
function firstNamed(address: string, regions: Region[]): Region | undefined {
  const named = regions.flatMap((region) =>
    [region.text, shortName(region)].map((name) => ({ region, at: address.indexOf(name), length: name.length })),
  )
  return named.filter(({ at }) => at >= 0).sort((a, b) => a.at - b.at || b.length - a.length)[0]?.region
}

export class Area {
  readonly pca: Region[]
  private readonly byId: Map<string, Region>

  constructor(table: RegionTable) {
    const below = (pid: string, index: number): Region[] =>
      Object.entries(table[pid] ?? {}).flatMap(([id, text]) => [{ id, text, pid, index }, ...below(id, index + 1)])
    this.pca = below(country, 1)
    this.byId = new Map(this.pca.map((region) => [region.id, region]))
  }

  getCode(name: string): string | undefined {
    return name && this.pca.find(({ text }) => text === name)?.id
  }

  getText(countyCode: string): string {
    return this.pathTo(countyCode)
      .map(({ text }) => text)
      .join('/')
  }

  getRealCode(countyCode: string): string[] {
    return this.pathTo(countyCode).map(({ id }) => id)
  }

  /** Finds the regions in an address that somebody has typed or pasted. */
  getAreaByAddress(address: string): RegionLookup {
    const largest = firstNamed(
      address,
      this.pca.filter(({ index }) => index < 3),
    )
    if (!largest) return { type: 'error', message: '未识别到省市区信息！' }
    const province = this.byId.get(largest.pid) ?? largest
    const city = largest === province ? this.cityOf(province, address) : largest
    const withoutCounties = province.text.endsWith('特别行政区')
    const county = city && !withoutCounties ? firstNamed(address, this.below(city)) : undefined
    const found = [province, city, county].filter((region) => region !== undefined)
    const names = found.map(({ text }) => text)
    return {
      type: county || (city && withoutCounties) ? 'success' : 'warning',
      code: found.map(({ id }) => id),
      name: city && names,
      message: `识别结果：${names.join('/')}`,
    }
  }

  private below({ id }: Region): Region[] {
    return this.pca.filter(({ pid }) => pid === id)
  }

  /** The province, city and county of a county code. Empty for other codes. */
  private pathTo(countyCode: string): Region[] {
    const path: Region[] = []
    for (let region = this.byId.get(countyCode); region; region = this.byId.get(region.pid)) path.unshift(region)
    return path.length === 3 ? path : []
  }

  private cityOf(province: Region, address: string): Region | undefined {
    const cities = this.below(province)
    if (province.text.endsWith('市')) return cities[0]
    // "吉林省四平市" does not name the city of 吉林
    return firstNamed(address.replace(shortName(province), ''), cities)
  }
}

/** Combines the three lists of the package. The code of a region starts with the digits of the region above it. */
function regionTable({ province_list, city_list, county_list }: typeof areaList): RegionTable {
  const table: RegionTable = { [country]: province_list }
  const add = (parent: string, code: string, name: string) => ((table[parent] ??= {})[code] = name)
  for (const [code, name] of Object.entries(city_list)) {
    const province = `${code.slice(0, 2)}0000`
    add(province, code, name === province_list[province] ? '市辖区' : name)
  }
  for (const [code, name] of Object.entries(county_list)) add(`${code.slice(0, 4)}00`, code, name)
  return table
}

const area = new Area(regionTable(areaList))

export const getAreaByAddress = (address: string) => area.getAreaByAddress(address)

/** The regions as the tree that the region pickers show. */
export function getAreaList(): RegionNode[] {
  const stored = storage.get<RegionNode[]>('AreaData')
  if (stored) return stored
  const nodes = new Map<string, RegionNode>(area.pca.map((region) => [region.id, { ...region }]))
  const provinces: RegionNode[] = []
  for (const node of nodes.values()) {
    const parent = nodes.get(node.pid)
    if (parent) (parent.children ??= []).push(node)
    else provinces.push(node)
  }
  storage.set('AreaData', provinces)
  return provinces
}
