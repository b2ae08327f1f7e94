import type { RecognisedRow } from '@rules/order'
import { mask } from './names'
import { certainty, type Quantity, type Token } from './tokens'

/** Pairs the names and quantities of a clause, whichever of the two comes first. */

const polite =
  '老板娘?|.[总哥姐](?=[\\s给帮麻请我])|[你您]好|麻烦[你您]?|请|帮我们?|帮忙|给我们?|我们?|这边|这次|[今明后]天|[上下]午|' +
  '再|还有?|另外|然后|以及|顺便|先|想|需|那个?|对了|就|[和跟与、:]'
const verb = '(?:要|来|发货?|送货?|拿|订购?|买|进货?|补货?|加|带|下单)(?:过来|点|些|一下)?'
const opening = new RegExp(String.raw`^(?:\s|(?:${polite})(?:${verb})*|要|(?:${verb})+(?=[\s:]|$|${mask.source}))+`)
const ending = new RegExp(String.raw`(?:[\s:、x*×-]|数量|的$|的?(?:给我|再|先|也|还)*(?:要|来|拿)$|[吧啊呀哈]|谢谢)+$`)

/** The words without what people say around a name. */
const essence = (words: string) =>
  words.replace(opening, '').replace(ending, '').replace(/^的/, '').replace(/\s+/g, ' ')

const isQuantity = (token?: Token): token is Quantity => token?.kind === 'quantity'
const isName = (token?: Token) => token?.kind === 'words' && Boolean(essence(token.text))
const isKnown = (token?: Token) => token?.kind === 'words' && mask.test(token.text)

/** In 可乐 3箱 45 and 可乐3箱45块 the second figure is the price. */
const withPrices = (tokens: Token[]) =>
  tokens.map((token, index): Token => {
    const follows = isQuantity(tokens[index - 1]) && isQuantity(token) && ['', '块'].includes(token.unit)
    const next = tokens[index + 1]
    const beforeQuantity = isQuantity(next) && next.unit
    const afterSize = follows && token.unit && !(tokens[index - 1] as Quantity).unit
    return follows && !beforeQuantity && !afterSize ? { kind: 'price', value: token.value } : token
  })

/** Where there are more quantities than names, the least certain ones are parts of the names. */
function withSizesInNames(tokens: Token[]): Token[] {
  const quantities = tokens.filter(isQuantity)
  if (quantities.length <= Math.max(tokens.filter(isName).length, 1)) return tokens
  const size = quantities.reduce((least, other) => (other.certainty < least.certainty ? other : least))
  const joined: Token[] = []
  for (const token of tokens.map((each): Token => (each === size ? { kind: 'words', text: size.text } : each))) {
    const last = joined.at(-1)
    if (last?.kind === 'words' && token.kind === 'words')
      joined.splice(-1, 1, { ...last, text: last.text + token.text })
    else joined.push(token)
  }
  return withSizesInNames(joined)
}

/** In 工地上急用3箱圆钉 the goods of the book tell that the quantities come first. */
function withoutPreamble(tokens: Token[]): Token[] {
  const names = tokens.filter(isName)
  const oneTooMany = names.length > tokens.filter(isQuantity).length
  return oneTooMany && !isKnown(names[0]) && isKnown(names.at(-1)) ? tokens.filter((each) => each !== names[0]) : tokens
}

const forEach = /的?\s*(?:各|每[样种款]各?)(?:要|来|拿|发)?$/
const variant = /(?:[a-z]{0,2}\d[\w.×*]*(?:[米寸码目号瓦克斤升位线]|[毫厘]米|平方|公[分斤])?|.色|[大中小]号)$/iu

/** A name without its last word or its size, and that end. */
function parted(name: string): [stem: string, end: string] {
  const end = (/(?<= )\S+$/.exec(name) ?? variant.exec(name))?.[0] ?? ''
  return [name.slice(0, name.length - end.length), end]
}

const isVariant = (name: string) => variant.exec(name.replace(/的$/, ''))?.index === 0

/** 益生菌100g和200g的各… names two goods, the second by its difference alone; so does 油漆黑色白色各…. */
function namesIn(words: string, show: (text: string) => string): string[] {
  if (!forEach.test(words)) return [show(words)]
  const [first, ...others] = words
    .replace(forEach, '')
    .replace(/.(?=.色)/g, (sign) => (show(sign).endsWith('色') ? `${sign}、` : sign))
    .split(/还有|以及|[和跟与及、/]/)
    .map(essence)
    .filter(Boolean)
  const [stem, end] = parted(show(first ?? ''))
  const isLikeEnd = (part: string) => stem.endsWith(' ') && part.length === end.length && !mask.test(part)
  return first ? [show(first), ...others.map((part) => (isLikeEnd(part) ? stem + part : show(part)))] : []
}

const rowOf = (goodsName: string, quantity?: Quantity): RecognisedRow => ({
  goodsName,
  quantity: quantity?.value ?? '',
  unit: quantity?.unit ?? '',
  price: '',
  remark: '',
})

/** Collects rows clause by clause, since a price or a remark may follow its goods after a comma. */
export function rowCollector(show: (text: string) => string) {
  const rows: RecognisedRow[] = []
  let latest: RecognisedRow[] = []

  /** A size alone is one more size of the goods before it; a name that only headed its sizes is no row. */
  function inFull(name: string): string {
    const before = rows.at(-1)
    if (!before || !isVariant(name)) return name
    if (before.quantity === '') rows.pop()
    return parted(before.goodsName)[0] + name.replace(/的$/, '')
  }

  function add(name: string, quantity?: Quantity) {
    latest = namesIn(name, show).map((goodsName) => {
      const row = rowOf(inFull(goodsName), quantity)
      rows.push(row)
      return row
    })
  }

  const note = (text: string) => latest.forEach((row) => (row.remark = `${row.remark} ${show(text)}`.trim()))

  function take(clause: Token[]) {
    const tokens = withoutPreamble(withSizesInNames(withPrices(clause)))
    const before = latest
    let name = ''
    let quantity: Quantity | undefined
    let price: number | undefined
    for (const token of tokens) {
      if (token.kind === 'quantity') quantity = token
      else if (token.kind === 'price') price ??= token.value
      else if (token.kind === 'remark') note(token.text)
      else name = essence(token.text) || name
      if (name && quantity) {
        if (quantity.certainty > certainty.bare || /\p{L}|\p{Co}/u.test(name)) add(name, quantity)
        ;[name, quantity] = ['', undefined]
      }
      if (price !== undefined && !name && !quantity) {
        for (const row of latest) row.price ||= price
        price = undefined
      }
    }
    if (mask.test(name[0] ?? '') && !/[吗没多少]/.test(name)) add(name)
    else if (name && latest !== before) note(name)
  }

  return { rows, take }
}
