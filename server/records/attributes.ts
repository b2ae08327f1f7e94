import { goodsDictionaries } from '@rules/goods/dictionaries'
import { collection } from '../core/collection'
import { type Master } from './masters'
import { list, Refusal, text } from '../core/api'

/** Colours and sizes with their groups, and the dictionaries for goods with colours and sizes (such as the season). */

export interface Attribute {
  /** 1 colour, 2 size. */
  attributeType: string
  /** Empty if the attribute is in no group. */
  attributeGroupId: string
  attributeValue: string
  /** The place within the group. */
  sort: number
  /** The user has deleted it. It is kept, because old bills refer to it, but not offered any more. */
  hidden?: boolean
}

interface AttributeGroup {
  groupType: string
  groupName: string
}

/** An entry of a dictionary for goods, such as a brand. */
interface Word {
  /** The code of the dictionary (`goodsDictionaries`). */
  type: string
  attributeValue: string
}

export const attributes = collection<Attribute>('attribute', ['attributeType,attributeGroupId'])
export const attributeGroups = collection<AttributeGroup>('attribute_group', ['groupType'])
export const dictionaryWords = collection<Word>('goods_word', ['type'])

/** The colours or sizes with these comma-separated ids. Deleted ones are left out, unless they are in `stillUsed`. */
export const attributesOf = (ids: unknown, stillUsed?: Set<string>) =>
  list(ids)
    .flatMap((id) => attributes.get(id) ?? [])
    .filter(({ id, hidden }) => !hidden || stillUsed?.has(id))

/** How many combinations of colour and size a goods may have. Pages load all of them at once. */
const mostCells = 5000

/** `former` is the number of combinations that the goods has already, and may keep. */
export function refuseManyCells([colors, sizes]: number[], former: number): void {
  if (colors * sizes > Math.max(mostCells, former))
    throw new Refusal(`${colors}种颜色和${sizes}种尺码共有${colors * sizes}种组合，一个商品不能超过${mostCells}种`)
}

const existingIds = (ids: unknown) =>
  attributesOf(ids)
    .map(({ id }) => id)
    .join()

const names = (ids: unknown) =>
  attributesOf(ids)
    .map(({ attributeValue }) => attributeValue)
    .join('|')

/** The fields of a goods for the names of its colours, sizes and dictionary entries. */
export function attributeTexts(goods: Master): Record<string, string> {
  const { specialFunctionColorId, specialFunctionSizeId } = goods
  if (!specialFunctionColorId && !specialFunctionSizeId) return {}
  const fields = Object.values(goodsDictionaries).map(({ name }) => `colorSize${name}`)
  return {
    specialFunctionColorId: existingIds(specialFunctionColorId),
    specialFunctionSizeId: existingIds(specialFunctionSizeId),
    specialFunctionColorStr: names(specialFunctionColorId),
    specialFunctionSizeStr: names(specialFunctionSizeId),
    ...Object.fromEntries(
      fields.map((field) => [`${field}_dictText`, dictionaryWords.get(goods[field])?.attributeValue ?? '']),
    ),
  }
}

export const attributeName = (id: unknown) => text(attributes.get(id)?.attributeValue)
