import { figure, moneyOf, spokenFigure, valueOf, writtenFigure } from './figures'

/** Cuts a clause of an order into words, quantities, prices and remarks. */

/** How surely a figure is a quantity, and no part of a name such as 钢卷尺5米 or 三只松鼠. */
export const certainty = { bare: 0, measured: 1, spoken: 2, counted: 3 }

export type Quantity = { kind: 'quantity'; text: string; value: number; unit: string; certainty: number }
export type Token = Quantity | { kind: 'words' | 'remark'; text: string } | { kind: 'price'; value: number }

const measures = '平方米 立方米 公斤 千克 毫升 平方 斤 吨 克 米 升 方 kg'.split(' ')
const counts = [...'个只件箱盒包袋瓶罐桶把支根条张片块卷捆套台双副对顶本册辆部粒颗板提扎打筒盘组听串份次盏架米']

/** The pattern of the usual units and those of the book. */
export function unitPattern(ownUnits: string[]): string {
  const units = [...new Set([...measures, ...counts, ...ownUnits.filter((unit) => /^\p{L}+$/u.test(unit))])]
  return `(?:${units.sort((a, b) => b.length - a.length).join('|')})(?![a-z]{2}|性)`
}

function patterns(unit: string) {
  const small = String.raw`(?:\d{1,2}|[一二三四五六七八九])(?![\d.]|${unit})[毛角]?`
  const yuan = String.raw`${figure}\s*(?:块钱|[元块](?:${small})?|毛钱?)`
  const perUnit = String.raw`(?:\s*[/每]${unit}|一${unit})`
  const announced = String.raw`(?:单价|价格|价钱|[@¥]|按)\s*(?:[:是为]|就?按)?\s*¥?`
  const eachAt = String.raw`(?:每|(?<=(?:^|${unit})\s*)一)${unit}\s*`
  const surelyMoney = String.raw`(?=${figure}\s*(?:元|毛(?![巾毯线衣刷])|块(?:钱|${small}|${perUnit})))`
  // The figures in 6×100 and M8 are sizes; the one after 20mm is none.
  const outsideSize = String.raw`(?<!\d[x*×]|(?<![\da-z])[a-z]*[a-wyz])`
  // In 单控20 双控15 the 双 begins the next name.
  const endsName = String.raw`(?<=\p{Script=Han}\d+)\s+\p{Script=Han}{2}`
  return {
    remark: String.raw`\((?<bracketed>[^()]*)\)\s*$|备注[:\s]*(?<remark>.*)`,
    price: `(?:(?:${announced}|${eachAt}(?=${yuan}))(?<announced>${yuan}|${figure})|${surelyMoney}(?<money>${yuan}))${perUnit}?算?`,
    quantity: String.raw`${outsideSize}(?<count>${figure})(?!${endsName})\s*(?<unit>${unit})(?<half>半)?`,
    // In M8×80×6包 the last factor counts, where a unit ends the name.
    factor: String.raw`(?<=\d)\s*[x*×](?<factor>\d{1,6})(?<factorUnit>(?!${measures.join('|')})${unit})(?=\s|$)`,
    bare: String.raw`(?:(?<!\d)[x*×]\s*|(?<=\s|\p{Script=Han}|[\ue000-\uf8ff]))(?<bare>${writtenFigure})(?=\s|$)`,
  }
}

const isSpoken = new RegExp(`^${spokenFigure}`)

function tokenOf(text: string, groups: Record<string, string | undefined>): Token {
  const { announced, money, count, unit, half, factor, factorUnit = '', bare = factor, bracketed, remark } = groups
  const price = announced ?? money
  if (price) return { kind: 'price', value: moneyOf(price) }
  if (bare) return { kind: 'quantity', text, value: valueOf(bare), unit: factorUnit, certainty: certainty.bare }
  if (!count || !unit) return { kind: 'remark', text: (bracketed ?? remark ?? '').trim() }
  const how = measures.includes(unit.toLowerCase()) ? 'measured' : isSpoken.test(count) ? 'spoken' : 'counted'
  return { kind: 'quantity', text, value: valueOf(count) + (half ? 0.5 : 0), unit, certainty: certainty[how] }
}

export function tokenizer(unit: string) {
  const pattern = new RegExp(Object.values(patterns(unit)).join('|'), 'giu')
  return (clause: string): Token[] => {
    const tokens: Token[] = []
    let place = 0
    const takeWords = (end: number) => {
      const text = clause.slice(place, end)
      if (text.trim()) tokens.push({ kind: 'words', text })
    }
    for (const found of clause.matchAll(pattern)) {
      takeWords(found.index)
      tokens.push(tokenOf(found[0], found.groups!))
      place = found.index + found[0].length
    }
    takeWords(clause.length)
    return tokens
  }
}
