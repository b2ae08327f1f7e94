import type { Matcher, NamedGoods } from './matching'
import { model } from './nameMasking'
import { kinds, withoutParticle, type VarietyWords } from './varietyWords'

/** Completes a name that is shortened to what differs from the previous one, as 黄色 after 安全帽红色. */

/**
 * Puts several sizes into a name. Each replaces the one with its unit, or else the one at its place: 45的100米 after
 * 保鲜膜 30cm 50米 means 保鲜膜 45 100米.
 */
function withSizes(name: string, sizes: string[], withVariety: VarietyWords['withVariety']): string {
  const rest = [...name.matchAll(new RegExp(kinds.figures, 'giu'))]
  // After 铜版纸128, 157的A4 means 铜版纸157 A4.
  if (rest.length < sizes.length)
    return [sizes.slice(0, rest.length).reduce(withVariety, name), ...sizes.slice(rest.length)].join(' ')
  const unitOf = (size: string) => size.replace(/^.*\d\s*/, '').toLowerCase()
  const take = (position: number) => (position < 0 ? undefined : rest.splice(position, 1)[0])
  const replaced = sizes.map((size) => take(rest.findIndex(([other]) => unitOf(other) === unitOf(size))))
  const missing = replaced.filter((found) => !found).length
  rest.splice(0, rest.length - missing)
  return sizes
    .map((size, index) => ({ size, place: replaced[index] ?? rest.shift()! }))
    .sort((a, b) => b.place.index - a.place.index)
    .reduce(
      (all, { size, place: { index, 0: old } }) =>
        `${all.slice(0, index)}${size}${/\s$/.test(old) ? ' ' : ''}${all.slice(index + old.length)}`,
      name,
    )
}

/** Returns a function for the full name that a text, perhaps only a variety, means after the previous name. */
export function nameCompleter(
  { isDistinctive, isSize, partsOf, withVariety }: VarietyWords,
  matchOf: Matcher<NamedGoods>,
) {
  return (previous: string, name: string): string => {
    const plain = withoutParticle(name)
    const { goods: formerGoods, isSure: isKnown } = matchOf(previous)
    const words = (isKnown ? formerGoods[0].goodsName : previous).split(' ')
    // In 滋润型 150ml after 防晒霜 滋润型 50ml only the size is new. After 网线 非屏蔽, 屏蔽 is new, too. Where nothing is new,
    // as in 防晒霜 alone, all parts count: such a name does not mean the previous goods.
    const all = partsOf(name)
    const others = all.filter((part) => !isDistinctive(part) || !words.includes(part))
    const parts = others.length ? others : all
    const sizes = parts.filter(isSize)
    const otherVariety =
      sizes.length > 1
        ? withSizes(parts.filter((part) => !isSize(part)).reduce(withVariety, previous), sizes, withVariety)
        : parts.reduce(withVariety, previous)
    if (parts.length && matchOf(otherVariety).isSure) return otherVariety
    if (matchOf(plain).isSure) return plain
    // 2P63A after 空气开关 1P 16A means 空气开关 2P 63A.
    const stem = isKnown ? words[0] : previous
    // And 5W-40 4L after 机油5W-30 4L means 机油5W-40 4L.
    const otherModel = model.test(plain) ? [`${stem.replace(model, '')} ${plain}`] : []
    // But 05 after 牛奶棉 26 does not mean 5股牛奶棉 26 again, unless its colours or sizes are chosen on the bill.
    const isMeant = (each: string) => {
      const { goods, isSure } = matchOf(each)
      return isSure && (!parts.length || Boolean(goods[0].choices?.length) || goods[0] !== formerGoods[0])
    }
    const full = [`${stem} ${plain}`, `${previous} ${plain}`, ...otherModel].find(isMeant)
    if (full) return full
    // 香辣的 after 红烧牛肉面 means 香辣牛肉面, and 一字5×75 after 十字螺丝刀 means 一字螺丝刀 5×75.
    const kind = isKnown && !matchOf(plain).goods.length ? words[0] : ''
    for (let start = 1; start < kind.length - 1; start++)
      if (isMeant(`${plain} ${kind.slice(start)}`)) return `${plain} ${kind.slice(start)}`
    // After a nut M8, M10 is another size of it. But WD40 after 502 is a name of its own, as its letters are new.
    const letters = /^[a-z]+(?=\d)/i.exec(plain)?.[0] ?? ''
    return parts.length && previous.toLowerCase().includes(letters.toLowerCase()) ? otherVariety : plain
  }
}
