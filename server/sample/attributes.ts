import { goodsDictionaries } from '@rules/goods/dictionaries'
import { attributeGroups, attributes, dictionaryWords } from '../records/attributes'

/** Groups of colours (type 1) and of sizes (type 2). */
const groups: [type: '1' | '2', name: string, values: string[]][] = [
  ['1', '手套颜色', ['本白', '灰色', '橙色', '黑色']],
  ['1', '工作服颜色', ['藏青', '深灰', '军绿', '荧光黄']],
  ['2', '手套尺码', ['S', 'M', 'L', 'XL']],
  ['2', '工作服尺码', ['165', '170', '175', '180', '185']],
  ['2', '', ['均码']],
]

/** Brands, materials and the like for goods with colours and sizes, by the type of their dictionary. */
const wordsByType: Record<keyof typeof goodsDictionaries, string[]> = {
  1: ['青禾自选', '厚土劳保'],
  2: ['纯棉', '涤棉', '丁腈', '牛皮'],
  3: ['春季', '秋冬季'],
  4: ['GB 20653-2020', 'GB 24541-2022'],
  5: ['A类', 'B类', 'C类'],
  6: ['优等品', '一等品', '合格品'],
}

/** Creates the attributes. Returns the ids of all colours, sizes and words by their names. */
export function sampleAttributes(): Map<string, string> {
  const ids = new Map<string, string>()
  for (const [attributeType, groupName, values] of groups) {
    const attributeGroupId = groupName ? attributeGroups.add({ groupType: attributeType, groupName }).id : ''
    values.forEach((attributeValue, sort) =>
      ids.set(attributeValue, attributes.add({ attributeType, attributeGroupId, attributeValue, sort }).id),
    )
  }
  for (const [type, values] of Object.entries(wordsByType))
    values.forEach((attributeValue) => ids.set(attributeValue, dictionaryWords.add({ type, attributeValue }).id))
  return ids
}
