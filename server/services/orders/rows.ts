import type { RecognisedRow } from '@rules/order'
import { mask } from './names'
import { spanReader, type Names, type Span } from './spans'
import { certainty, type Figure, type Token } from './tokens'
import { essenceOf, isChatter, isQuestion } from './wording'

/** Makes the rows of an order out of its parts, each of which may complete or change what stands before it. */

const isAside = ({ kind }: Token) => kind === 'price' || kind === 'remark' || kind === 'note'

/** Prices and remarks may stand anywhere, so they are taken out before the order is parted. */
function withoutAsides(all: Token[]) {
  const tokens = all.filter((token) => !isAside(token))
  const asides = tokens.map((): Token[] => []).concat([[]])
  let place = 0
  for (const token of all) {
    if (isAside(token)) asides[place].push(token)
    else place++
  }
  return { tokens, asides }
}

export function rowReader(names: Names) {
  const { show, meaningOf, varieties } = names
  const stepsOf = spanReader(names)

  return (all: Token[]): RecognisedRow[] => {
    const { tokens, asides } = withoutAsides(all)
    const rows: RecognisedRow[] = []
    /** Rows of goods that were only asked about, unless a quantity follows. */
    let questions: RecognisedRow[] = []
    /** What a price, a remark or a correction is about. */
    let latest: RecognisedRow[] = []
    let early: Token[] = []
    let isReplacing = false
    let isSameSentence = false

    const remove = (row: RecognisedRow) => {
      rows.splice(rows.indexOf(row), 1)
      latest = latest.filter((other) => other !== row)
    }
    const meant = (name: string) => {
      const { goods, isSure } = meaningOf(name)
      return isSure ? goods[0].goodsName : name
    }
    /** The rows that a name may be about: 安全帽 is about 安全帽 红色. */
    const rowsOf = (name: string) =>
      rows.filter(({ goodsName }) => {
        const own = meant(goodsName)
        return own === meant(name) || meaningOf(name).goods.some((goods) => goods.goodsName === own)
      })

    const note = (row: RecognisedRow, text: string) => (row.remark = `${row.remark} ${text}`.trim())

    /** What is said of a goods may tell which one it is: 牛奶10箱,要蒙牛的. All else is a remark. */
    function describe(text: string) {
      for (const row of latest) {
        const full = row.goodsName + text
        const isTold = varieties.isVariety(text) || meaningOf(full).isSure
        // 4寸筒灯 is the one of 9瓦 anyway.
        if (meant(full) === meant(row.goodsName)) continue
        if (!meaningOf(row.goodsName).isSure && isTold) row.goodsName = full.replace(/的$/, '')
        else note(row, text)
      }
    }

    function apply(aside: Token) {
      if (aside.kind === 'price') latest.forEach((row) => (row.price ||= aside.value))
      else if (aside.kind === 'note') latest.forEach((row) => note(row, show(aside.text)))
      else if (aside.text) describe(show(aside.text))
    }

    function add({ names: given, quantity, quantities, price }: Omit<Span, 'worth'>) {
      const before = rows.at(-1)?.goodsName
      // A name that only headed its sizes is no row.
      if (rows.at(-1)?.quantity === '' && varieties.isVariety(given[0])) rows.pop()
      const replaced = isReplacing ? latest : []
      latest = given.map((name, index) => ({
        goodsName: before ? varieties.after(before, name) : name.replace(/的$/, ''),
        quantity: (quantities?.[index] ?? quantity)?.value ?? replaced[0]?.quantity ?? '',
        unit: (quantities?.[index] ?? quantity)?.unit ?? replaced[0]?.unit ?? '',
        price: price ?? '',
        remark: '',
      }))
      replaced.forEach(remove)
      rows.push(...latest)
    }

    const inFull = (name: string) => (rows.length ? varieties.after(rows.at(-1)!.goodsName, name) : name)

    function change(span: Span) {
      const { names: given, quantity } = span
      const changed = given.length ? rowsOf(inFull(given[0])) : latest
      // With several rows of the goods it is not known which one changes.
      if (!changed.length || (given.length && changed.length > 1)) return add(span)
      for (const row of changed) Object.assign(row, { quantity: quantity!.value, unit: quantity!.unit || row.unit })
      latest = changed
    }

    function rename({ names: given }: Span) {
      const changed = given.length > 1 ? rowsOf(inFull(given[0])) : latest
      const name = given.at(-1)!
      if (changed.length !== 1) return add({ names: [name] })
      changed[0].goodsName = varieties.after(changed[0].goodsName, name)
      latest = changed
    }

    function cancel(name: string) {
      const cancelled = rowsOf(inFull(name))
      cancelled.forEach(remove)
      if (!cancelled.length && varieties.isVariety(name)) describe(`不要${name}`)
    }

    const isGoods = (said: string) =>
      mask.test(said) || (/\d/.test(said) && meaningOf(varieties.stemOf(said)).goods.length > 0)

    /** A quantity without a name belongs to the goods just spoken of, or is shown, so that somebody asks what it was. */
    function place(quantity: Figure, said: string) {
      const [row] = latest
      // In 生料带1卷1.5元,要100卷 the first quantity is the price's.
      const isOpen = row?.quantity === '' || (row?.quantity === 1 && row.price && row.unit === quantity.unit)
      if (latest.length === 1 && isOpen) Object.assign(row, { quantity: quantity.value, unit: quantity.unit })
      else add({ names: [/^[加零]$/.test(said) && row ? row.goodsName : quantity.text.trim()], quantity })
    }

    /** What stands between two rows and is part of neither. */
    function takeLoose(tokens: Token[]) {
      const said = tokens.map((token) => token.text).join('')
      const text = show(essenceOf(said))
      const quantity = tokens.find((token) => token.kind === 'figure' && token.certainty >= certainty.spoken)
      const [row] = latest
      const isTold = latest.length === 1 && meaningOf(row.goodsName + text).isSure && !meaningOf(row.goodsName).isSure
      if (quantity?.kind === 'figure' && quantity.unit !== '块') place(quantity, tokens[0].text)
      // 安全帽10多顶 is no quantity, but an order all the same.
      else if (isGoods(said) && !isChatter(text) && !isQuestion(text) && !isTold) add({ names: [text] })
      else if (
        /\p{L}/u.test(text) &&
        latest.length &&
        (isTold || varieties.isVariety(text) || (isSameSentence && !isChatter(text)))
      )
        describe(text)
    }

    /** What is skipped is understood only when it is complete. */
    let loose: Token[] = []
    function endLoose() {
      takeLoose(loose)
      if (loose.length) isReplacing = false
      loose = []
    }

    function skip(token: Token) {
      if (token.kind === 'words' || token.kind === 'figure') return void loose.push(token)
      endLoose()
      if (token.kind === 'gap' && token.width !== 'blank') isSameSentence = false
      if (token.kind === 'change') isReplacing = latest.length > 0
    }

    for (const { start, end, span } of stepsOf(tokens)) {
      if (latest.length) asides[start].forEach(apply)
      else early.push(...asides[start])
      if (!span) {
        skip(tokens[start])
        continue
      }
      endLoose()
      if (span.does === 'change') change(span)
      else if (span.does === 'rename') rename(span)
      else if (span.does === 'cancel') cancel(span.names[0])
      else add(span)
      if (span.isQuestion) questions = [...questions, ...latest]
      ;[isReplacing, isSameSentence] = [false, true]
      early.filter(({ kind }) => kind === 'price').forEach(apply)
      early = []
      asides
        .slice(start + 1, end)
        .flat()
        .forEach(apply)
    }
    endLoose()
    asides.at(-1)!.forEach(apply)
    return rows.filter((row) => row.quantity !== '' || !questions.includes(row))
  }
}
