import { accAddMoreParam, accMul, round } from '@rules/exact'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { choicesIn } from './matching'
import { noPlaceholder, placeholder } from './nameMasking'
import { countingCharacters, figure, pricePer, spokenFigure, valueOf, writtenFigure } from './numerals'
import { spanFinder, type NameLookup, type Span } from './spans'
import { certainty, type Figure, type Token } from './tokens'
import { withoutFiller, isChatter, isQuestion, isReturned } from './fillerWords'

/** Builds the rows of an order from its tokens. Later tokens can complete, correct or cancel earlier rows. */

/** Matches a text that surely excludes its first goods: 不要雪碧, but neither 不要雪碧要5箱 nor 别送错了雪碧. */
const excludesName = new RegExp(
  `^${noPlaceholder}*(?:除了|不含|不是|取消|[不别]再?[要用能拿发送]+(?:[改换]成)?)${placeholder.source}(?![也要来送拿多再加]+$|[也要来送拿多再加]*\\s*${figure})`,
)

/** Matches a number with a unit or a multiplication sign, as in NGK4支 and #02*5. */
const countedNumber = `(?:${writtenFigure}|(?<!\\d)${spokenFigure})(?=[${countingCharacters}斤])|(?<=[x*×]\\s*)${writtenFigure}`
/** Matches any number that may be a quantity, but not 12月, 6点, 6% or A12345. */
const anyNumber = `${countedNumber}|(?<![a-z])${writtenFigure}(?![\\d.号点日%]|月(?!结))`
const hasNumber = new RegExp(anyNumber, 'i')
const [countedNumbers, anyNumbers] = [countedNumber, anyNumber].map((number) => new RegExp(number, 'gi'))
const nameOrText = new RegExp(`(${placeholder.source})`)

const isAside = ({ kind }: Token) => ['price', 'remark', 'exclusion', 'note'].includes(kind)

/**
 * Separates prices and remarks ("asides"), which may occur anywhere, from the other tokens. `asides[n]` are those
 * before token n.
 */
function separateAsides(all: Token[]) {
  const tokens = all.filter((token) => !isAside(token))
  const asides = tokens.map((): Token[] => []).concat([[]])
  let index = 0
  for (const token of all) {
    if (isAside(token)) asides[index].push(token)
    else index++
  }
  return { tokens, asides }
}

/**
 * Removes the totals whose parts follow, as in 棉袜两打,黑一打、白一打. The parts together have the quantity of the total.
 * `varieties` are the rows that the order calls only by a colour, a size or the like.
 */
function withoutTotals(rows: RecognisedRow[], varieties: Set<RecognisedRow>): RecognisedRow[] {
  return rows.filter((total, index) => {
    const isPart = (row: RecognisedRow) =>
      varieties.has(row) &&
      row.goodsName.startsWith(total.goodsName) &&
      // M10 is no kind of M1.
      !/\d[\d.]/.test(row.goodsName.slice(total.goodsName.length - 1).slice(0, 2)) &&
      ['', total.unit].includes(row.unit)
    const following = rows.slice(index + 1)
    const end = following.findIndex((row) => !isPart(row))
    const parts = end < 0 ? following : following.slice(0, end)
    if (parts.length < 2 || accAddMoreParam(parts.map(({ quantity }) => quantity)) !== total.quantity) return true
    for (const part of parts) {
      part.unit = total.unit
      part.price ||= total.price
      part.remark ||= total.remark
    }
    return false
  })
}

/**
 * Whether a price is the amount of the whole row, as in 土豆100斤 180块: it is far above all usual prices, and the price of
 * one is near one of them.
 */
function isTotalPrice(price: number, quantity: number, usualPrices: number[]): boolean {
  const priceOfOne = price / quantity
  return (
    usualPrices.every((usual) => price >= 3 * usual) &&
    usualPrices.some((usual) => priceOfOne >= usual / 2 && priceOfOne <= usual * 2)
  )
}

/** Returns a function that converts the tokens of an order to rows. */
export function rowReader(names: NameLookup) {
  const { unmask, matchOf, varieties, usualPrices, scaleOf } = names
  const toSegments = spanFinder(names)

  return (all: Token[]): RecognisedRow[] => {
    const { tokens, asides } = separateAsides(all)
    const rows: RecognisedRow[] = []
    /** Rows of which the order writes only the variety, as 黄色 after 安全帽. */
    const varietyRows = new Set<RecognisedRow>()
    /** Rows whose price may be that of the whole row. */
    const rowsWithTotal = new Set<RecognisedRow>()
    /** The rows of single pieces, each with that of the whole packages: 3片 and 5箱 in 墙砖5箱3片. */
    const packagesOf = new Map<RecognisedRow, RecognisedRow>()
    /** Rows from questions such as 生料带有货吗. They are dropped in the end if no quantity has followed. */
    const questions: RecognisedRow[] = []
    /** The rows to which the next price, remark or correction applies. */
    let current: RecognisedRow[] = []
    /** Asides before the first row. */
    let earlyAsides: Token[] = []
    /** Whether the next row replaces the current ones, as after 不对. */
    let isReplacing = false
    /** Whether that is only announced, as by 更正: the next row corrects one of the same goods, and replaces no other. */
    let isCorrecting = false
    let isSameSentence = false
    /** Whether there has been no text since the last row. */
    let isDirectlyAfterRow = false
    /** Whether a goods was cancelled last: in 手套3双,铁丝不要了,换成麻绳 the next one does not replace 手套. */
    let isAfterCancelled = false
    /** Texts with goods that need no row, since they were cancelled, replaced or only asked about. */
    const dismissed: string[] = []
    /**
     * Rows that a text has cancelled or replaced. It may be about something else, as in 昨天的取消 and 改成下午送, so the user
     * sees them without a quantity, unless the order names them again. `others` are the rows that were there already.
     */
    const withdrawn: { row: RecognisedRow; others: RecognisedRow[] }[] = []
    /** Quantities that others have replaced, as the first one in 雪碧3箱,改成5箱. */
    const corrected: RecognisedRow['quantity'][] = []
    /** Names of which the order has changed the variety, as in 安全帽红色10顶,改成黄色的. */
    const varied: string[] = []

    const remove = (row: RecognisedRow) => {
      dismissed.push(row.goodsName)
      // Unless it was a heading, which is no longer there.
      if (rows.includes(row)) rows.splice(rows.indexOf(row), 1)
      current = current.filter((other) => other !== row)
    }
    const withdraw = (cancelled: RecognisedRow[]) => {
      cancelled.forEach(remove)
      withdrawn.push(...cancelled.map((row) => ({ row, others: [...rows] })))
    }
    const goodsNameFor = (name: string) => {
      const { goods, isSure } = matchOf(name)
      return isSure ? goods[0].goodsName : name
    }
    /** Whether a row has the colour and the size that a text names, if these are chosen on the bill. */
    const hasChoices = (row: RecognisedRow, text: string) => {
      const { goods, isSure } = matchOf(row.goodsName)
      const chosen = isSure ? choicesIn(row.goodsName, goods[0]) : []
      return chosen.every((choice, index) => [undefined, choice].includes(choicesIn(text, goods[0])[index]))
    }
    const fullName = (name: string) => (rows.length ? varieties.completeName(rows.at(-1)!.goodsName, name) : name)
    /** The pieces beside whole packages as a part of a package: 0.375 for the 3片 in 墙砖5箱3片. */
    function piecesBeside(row: RecognisedRow): number {
      const [pieces] = [...packagesOf].find(([, packages]) => packages === row) ?? []
      const scale = (unit: string) => scaleOf(row.goodsName, unit) ?? 1
      return pieces ? (Number(pieces.quantity) * scale(pieces.unit)) / scale(row.unit) : 0
    }
    /** The existing rows that a name may refer to: 安全帽 may refer to 安全帽 红色. */
    const rowsOf = (text: string) => {
      const name = fullName(text)
      return rows.filter((row) => {
        const rowGoods = goodsNameFor(row.goodsName)
        const isSame =
          rowGoods === goodsNameFor(name) || matchOf(name).goods.some(({ goodsName }) => goodsName === rowGoods)
        return isSame && hasChoices(row, text)
      })
    }

    /** Whether a name means one of several goods that another one may mean: 18回路 is a kind of 配电箱. */
    const isKindOf = (name: string, other: string) =>
      matchOf(name).isSure && !matchOf(other).isSure && matchOf(other).goods.includes(matchOf(name).goods[0])

    const addRemark = (row: RecognisedRow, text: string) => (row.remark = `${row.remark} ${text}`.trim())

    /**
     * Adds a text to the current rows: to the name if it identifies the goods, as in 牛奶10箱,要蒙牛的, or else as a remark.
     */
    function describe(text: string) {
      for (const row of current) {
        const longerName = row.goodsName + text
        const identifiesGoods = varieties.isVariety(text) || matchOf(longerName).isSure
        const isChoice = matchOf(longerName).isSure && Boolean(matchOf(longerName).goods[0].choices?.length)
        // The text adds nothing: 4寸筒灯 already means the one of 9瓦.
        const [kind, plain] = [longerName, row.goodsName].map(goodsNameFor)
        if (kind === plain && !isChoice) continue
        // In 拖鞋10箱(加厚) the goods is 拖鞋 加厚 or 加厚拖鞋, even if the book has 拖鞋, too.
        const isKind = kind.startsWith(`${plain} `) || kind.endsWith(plain)
        if (isChoice) row.goodsName = longerName
        else if (identifiesGoods && (isKind || !matchOf(row.goodsName).isSure)) {
          varied.push(row.goodsName)
          row.goodsName = longerName.replace(/的$/, '')
        } else addRemark(row, text)
      }
    }

    /** Cancels the rows that a text such as 不要地漏了 names. Without such rows it is a remark. */
    function exclude(text: string) {
      const [, name] = /^(?:不要|别要|别拿|取消)(.*[\p{L}\d].*?)了?$/u.exec(text) ?? []
      const cancelled = name ? rowsOf(name) : []
      withdraw(cancelled)
      if (!cancelled.length) describe(text)
    }

    /**
     * Sets the price of the current rows. Colours and sizes that are chosen on the bill have one price, so in 军绿165 2套
     * 藏青165 3套 105元 it is that of the rows before, too.
     */
    function setPrices(price: RecognisedRow['price'], mayBeTotal = false) {
      const last = rows.at(-1)
      const { goods, isSure } = matchOf(last?.goodsName ?? '')
      const isGroup = isSure && goods[0].choices?.length && current.includes(last!)
      const isOther = rows.map((row) => row.price !== '' || goodsNameFor(row.goodsName) !== goods[0]?.goodsName)
      const priced = isGroup ? rows.slice(isOther.lastIndexOf(true) + 1) : current
      // In 墙砖5箱3片 96元 the price is that of a 箱. The pieces get theirs in the end.
      for (const row of priced.filter((row) => typeof price === 'string' || !packagesOf.has(row))) {
        // In 500克 15元 the price is for all of it.
        const isForAll = typeof price === 'number' && /^(?:克|g|毫升|ml)$/i.test(row.unit) && Number(row.quantity)
        if (!row.price && !isForAll && mayBeTotal) rowsWithTotal.add(row)
        row.price ||= isForAll ? round(Number(price) / Number(row.quantity), 12) : price
      }
    }

    function apply(aside: Token) {
      if (aside.kind === 'price') setPrices(pricePer(aside.value, aside.unit), aside.mayBeTotal)
      else if (aside.kind === 'note') current.forEach((row) => addRemark(row, unmask(aside.text)))
      else if (aside.kind === 'exclusion') exclude(unmask(aside.text))
      else if (aside.text) describe(unmask(aside.text))
    }

    /** Reads the price of a row that is already there: 大号的13块 after 塑料袋大号10捆. */
    function setPrice([name]: string[], { value, unit }: Figure): boolean {
      const priced = unit === '块' ? rowsOf(name) : []
      if (priced.length !== 1 || priced[0].price || priced[0].unit === unit) return false
      priced[0].price = value
      current = priced
      return true
    }

    /** Reads 84一箱 after 可乐3箱 as a price, unless the goods has a size 84, as in 羽绒服170两件175一件. */
    function setPriceOfOne([name]: string[], { text, value, unit }: Figure): boolean {
      const last = rows.at(-1)
      const isPrice =
        value === 1 && text.startsWith('一') && unit === last?.unit && last.price === '' && /^\d+(?:\.\d+)?$/.test(name)
      if (!isPrice || !matchOf(last.goodsName).isSure || matchOf(fullName(name)).goods.length) return false
      last.price = Number(name)
      return true
    }

    /**
     * The full names that an order means by varieties after several goods: 1.5米的各30条 after 床单、被套1.8米各20条 means both
     * 床单 1.5米 and 被套 1.5米.
     */
    function namesInGroup(spanNames: string[]): string[] {
      const all = current.flatMap(({ goodsName }) => spanNames.map((name) => varieties.completeName(goodsName, name)))
      // After 安全帽红黄各10顶, 蓝色各5顶 means only one goods.
      const meaningOf = (name: string) => {
        const { goods, isSure } = matchOf(name)
        return isSure ? [goods[0].goodsName, ...choicesIn(name, goods[0])].join() : name
      }
      return [...new Map(all.map((name) => [meaningOf(name), name])).values()]
    }

    function add({ names: spanNames, quantity, quantities, price, isForEach, isMixed }: Omit<Span, 'score'>) {
      if (quantity && spanNames.length === 1 && (setPrice(spanNames, quantity) || setPriceOfOne(spanNames, quantity)))
        return
      const previousName = rows.at(-1)?.goodsName
      // A name without a quantity before its sizes is a heading, not a row.
      if (rows.at(-1)?.quantity === '' && (varieties.isVariety(spanNames[0]) || isKindOf(spanNames[0], previousName!)))
        rows.pop()
      // In 牛奶2箱 雪碧3箱,牛奶要新鲜的 the name refers to the row that is there.
      const mentioned = quantity || quantities || isReplacing ? [] : spanNames.flatMap(rowsOf)
      if (mentioned.length) return void (current = mentioned)
      const replaced = isReplacing && !isCorrecting ? current : []
      const isOfGroup = isForEach && !isReplacing && current.length > 1 && spanNames.every(varieties.isVariety)
      const fullNames = isOfGroup
        ? namesInGroup(spanNames)
        : spanNames.map((name) => (previousName ? varieties.completeName(previousName, name) : name.replace(/的$/, '')))
      current = fullNames.map((goodsName, index) => ({
        goodsName,
        quantity: (quantities?.[index] ?? quantity)?.value ?? replaced[0]?.quantity ?? '',
        unit: (quantities?.[index] ?? quantity)?.unit ?? replaced[0]?.unit ?? '',
        price: '',
        remark: '',
      }))
      if (isMixed) packagesOf.set(current[1], current[0])
      current.forEach((row, index) => (isOfGroup || varieties.isVariety(spanNames[index])) && varietyRows.add(row))
      if (spanNames.every(varieties.isVariety)) replaced.forEach(remove)
      else withdraw(replaced)
      rows.push(...current)
      if (price) setPrices(price.value, price.mayBeTotal)
    }

    function change(span: Span) {
      const { names: spanNames, quantity } = span
      // In 土豆50斤,价格改成2 the number is no quantity of 土豆.
      if (!spanNames.length && !isDirectlyAfterRow) return addQuantity(quantity!, quantity!.text)
      const changed = (spanNames.length ? rowsOf(spanNames[0]) : current).filter((row) => !packagesOf.has(row))
      // If several rows match, it is unclear which one to change, so a row is added.
      if (!changed.length || (spanNames.length && changed.length > 1)) return add(span)
      // In 102换成103 both are numbers of goods, if there is one that differs from the ordered one only in this.
      const goodsName = goodsNameFor(changed[0].goodsName)
      const other = /^\d+$/.test(spanNames[0]) && !quantity!.unit && goodsName.replace(spanNames[0], quantity!.text)
      if (other && other !== goodsName && matchOf(other).goods[0]?.goodsName === other) {
        varied.push(goodsName)
        changed[0].goodsName = other
        return void (current = changed)
      }
      for (const row of changed) {
        corrected.push(row.quantity)
        Object.assign(row, { quantity: quantity!.value, unit: quantity!.unit || row.unit })
      }
      for (const [pieces, packages] of packagesOf) {
        if (!changed.includes(packages)) continue
        corrected.push(pieces.quantity)
        remove(pieces)
      }
      current = changed
    }

    function rename({ names: spanNames }: Span) {
      const changed = spanNames.length > 1 ? rowsOf(spanNames[0]) : isAfterCancelled ? [] : current
      const name = spanNames.at(-1)!
      if (changed.length !== 1) return add({ names: [name] })
      const others = rows.filter((row) => row !== changed[0])
      const goodsName = varieties.completeName(changed[0].goodsName, name)
      ;(goodsName === name ? dismissed : varied).push(changed[0].goodsName)
      if (!matchOf(goodsName).goods.length) withdrawn.push({ row: { ...changed[0] }, others })
      changed[0].goodsName = goodsName
      current = changed
    }

    /**
     * Cancels what was ordered last, as in 冲击钻1台 取消, or everything if 都不要了 is a sentence of its own. But 不用了 may
     * answer a question, and 5箱可乐其他不要了 is about other goods.
     */
    function cancelOrdered(text: string) {
      if (
        !isDirectlyAfterRow ||
        /不用|不需要/.test(text) ||
        /(?:其[他它余]|别的)$/.test(current.at(-1)?.goodsName ?? '')
      )
        return
      const cancelled = /^\s*[都全]/.test(text) && !isSameSentence ? [...rows] : current
      withdraw(cancelled)
    }

    function cancel(name: string) {
      dismissed.push(name)
      const cancelled = rowsOf(name)
      withdraw(cancelled)
      if (!cancelled.length && varieties.isVariety(name)) describe(`不要${name}`)
    }

    const containsGoods = (text: string) =>
      placeholder.test(text) || (/\d/.test(text) && matchOf(varieties.stemOf(text)).goods.length > 0)

    /**
     * Gives a quantity without a name to the current row, or to a new row, so that the user notices the missing name.
     */
    function addQuantity(quantity: Figure, firstText: string) {
      const [row] = current
      // In 生料带1卷1.5元,要100卷 the first quantity belongs to the price, and is replaced.
      const lacksQuantity = row?.quantity === '' || (row?.quantity === 1 && row.price && row.unit === quantity.unit)
      if (current.length === 1 && lacksQuantity) Object.assign(row, { quantity: quantity.value, unit: quantity.unit })
      else if (quantity.value === 1 && row?.price && row.unit === quantity.unit) return
      else add({ names: [/^[加零]$/.test(firstText) && row ? row.goodsName : quantity.text.trim()], quantity })
    }

    /** Reads skipped tokens between two rows: a quantity, a name without a quantity, or a remark. */
    function readSkipped(tokens: Token[]) {
      const original = tokens.map((token) => token.text).join('')
      const text = unmask(withoutFiller(original))
      const quantity = tokens.find((token) => token.kind === 'figure' && token.certainty >= certainty.spoken)
      // In 牛奶2箱 雪碧3箱,牛奶要新鲜的 the second clause describes the first row.
      const mentioned =
        /\d/.test(text) || isQuestion(text)
          ? []
          : [...original].filter((each) => placeholder.test(each)).flatMap((each) => rowsOf(unmask(each)))
      if (isQuestion(text) || isQuestion(original)) {
        // In 可乐多少钱雪碧3箱 the question is only about the first goods.
        if (!quantity) dismissed.push(text.replace(/(?<=多少钱|便宜[点些]).*/s, ''))
        // In 手套 多少钱 the question follows the name.
        if (isSameSentence) questions.push(...current)
      }
      const [row] = current
      const identifiesGoods =
        current.length === 1 && matchOf(row.goodsName + text).isSure && !matchOf(row.goodsName).isSure
      if (quantity?.kind === 'figure' && quantity.unit !== '块') addQuantity(quantity, tokens[0].text)
      else if (mentioned.length === 1) {
        current = mentioned
        addRemark(mentioned[0], unmask(original.replace(placeholder, '').trim()))
      }
      // 安全帽10多顶 has no clear quantity, but the user should see the row.
      else if (containsGoods(original) && !isChatter(text) && !isQuestion(text) && !identifiesGoods)
        add({ names: [text] })
      else if (
        /\p{L}/u.test(text) &&
        current.length &&
        (identifiesGoods || varieties.isVariety(text) || (isSameSentence && (isReturned(text) || !isChatter(text))))
      )
        describe(text)
    }

    /** Consecutive skipped tokens, read together. */
    let skipped: Token[] = []
    function endSkipped() {
      readSkipped(skipped)
      if (skipped.length) isReplacing = false
      skipped = []
    }

    function skip(token: Token) {
      if (token.kind === 'words' || token.kind === 'figure') {
        skipped.push(token)
        isDirectlyAfterRow &&= !/[\p{L}\d]/u.test(withoutFiller(token.text))
        return
      }
      endSkipped()
      if (token.kind === 'gap' && token.separator !== 'blank') isSameSentence = false
      if (token.kind === 'cancel') cancelOrdered(token.text)
      if (token.kind === 'change') {
        isReplacing = current.length > 0 && isDirectlyAfterRow && !isAfterCancelled
        isCorrecting = /更正|一下/.test(token.text)
      }
    }

    /** Whether a row says nothing that another one lacks: the first one of 可乐,可乐要5瓶. */
    const isRepeated = (row: RecognisedRow) =>
      !row.quantity && !row.price && !row.remark && rowsOf(row.goodsName).some(({ quantity }) => quantity)

    /** The goods that the order names with a number, as in 蓝莓(15袋)可以吗 and 300斤蓝莓可以吗. */
    function namedWithNumber(): string[] {
      const text = all.map((token) => (token.kind === 'cancel' ? ',' : token.text)).join('')
      return text.split(/[,;。、!?\n]/).flatMap((clause) => {
        const parts = clause.split(nameOrText)
        // In 可乐3箱雪碧 the number belongs to the name before it.
        const isCounted = (index: number) =>
          hasNumber.test(parts[index + 1]) ||
          hasNumber.test(/(?<=\s)\S*$/.exec(index > 1 ? parts[index - 1] : ` ${parts[0]}`)?.[0] ?? '')
        return parts.filter((part, index) => placeholder.test(part) && isCounted(index)).map(unmask)
      })
    }

    /**
     * Adds a row without a quantity for each goods of the book that the order names and that would vanish otherwise, so
     * that the user sees what could not be read. Goods that it only declines or asks about need none.
     */
    function addMissing() {
      const withNumber = namedWithNumber()
      for (const [index, { kind, text }] of all.entries()) {
        const names = [...text].filter((character) => placeholder.test(character)).map(unmask)
        // Of 不要雪碧要可乐 only the first name is surely excluded.
        if (kind === 'exclusion' && excludesName.test(text)) dismissed.push(...names.splice(0, 1))
        for (const goodsName of names) {
          const { goods, isSure } = matchOf(goodsName)
          const meant = isSure ? goods.slice(0, 1) : goods
          const phrase = withoutFiller(textOf(all.slice(...phraseAround(index)))).trim()
          const isShown = rows.some((row) => {
            const found = matchOf(row.goodsName)
            // 拖鞋 in 加厚拖鞋 is a part of the name of 拖鞋 加厚.
            const isPart =
              found.goods[0]?.goodsName.includes(goodsName) && phrase !== goodsName && row.goodsName.includes(phrase)
            return meant.includes(found.goods[0]) || isPart || (!found.isSure && row.goodsName.includes(goodsName))
          })
          const needsNone = withNumber.includes(goodsName) ? varied : [...dismissed, ...varied]
          if (goods.length && !isShown && !needsNone.some((other) => other.includes(goodsName)))
            rows.push({ goodsName, quantity: '', unit: '', price: '', remark: '' })
        }
      }
    }

    /** The first and the last token around a token without a separator other than blanks. */
    function phraseAround(index: number): [start: number, end: number] {
      const isName = (token?: Token) =>
        token?.kind === 'words' || (token?.kind === 'gap' && token.separator === 'blank')
      let [start, end] = [index, index + 1]
      while (isName(all[start - 1])) start--
      while (isName(all[end])) end++
      return [start, end]
    }
    const textOf = (tokens: Token[]) => unmask(tokens.map(({ text }) => text).join(''))

    /** The text that may name the goods of a number: what stands directly before it, else after it. */
    function nameBeside(index: number): string {
      const [start, end] = phraseAround(index)
      // In 201 土豆50斤 the name has its own number.
      const after = all[end]?.kind === 'figure' ? '' : withoutFiller(textOf(all.slice(index + 1, end)))
      return withoutFiller(textOf(all.slice(start, index))) || after || all[index].text.trim()
    }

    /**
     * Adds a row for each number that no row shows and that the order has not taken back, so that nothing vanishes where
     * it was read wrongly.
     */
    function addLostNumbers() {
      const shown = rows.flatMap(({ quantity, price }) => [
        quantity,
        price,
        accMul(Number(price) || 0, Number(quantity) || 0),
      ])
      shown.push(...corrected, ...withdrawn.map(({ row }) => row.quantity))
      const texts = [
        ...rows.flatMap(({ goodsName, remark }) => [`${goodsName} ${remark}`, goodsNameFor(goodsName)]),
        ...varied,
      ]
      // Numbers with units come first, so that in 弯头20 30个 25 20个 the size 20 does not take the place of the quantity.
      const hasUnit = (token: Token) => token.kind === 'figure' && token.unit !== ''
      const inOrder = [...all.entries()].sort(([, a], [, b]) => Number(hasUnit(b)) - Number(hasUnit(a)))
      // The name M8 shows the number 8, but 4.8×18 does not.
      const isInText = (written: string) =>
        texts.some((text) =>
          text
            .split(written)
            .some((_, at, parts) => at > 0 && !/\d\.?$/.test(parts[at - 1]) && !/^\.?\d/.test(parts[at])),
        )
      const isShown = (value: number) => {
        const place = shown.indexOf(value)
        if (place >= 0) shown.splice(place, 1)
        return place >= 0
      }
      for (const [index, token] of inOrder) {
        // 块 is money where it is no quantity, and 一箱 belongs to a price, as in 啤酒三箱84一箱.
        if (token.kind !== 'figure' || token.certainty < certainty.bare || token.unit === '块' || token.value === 1)
          continue
        const isWritten = isInText(unmask(token.text).trim())
        // 三只 belongs to the name 三只松鼠, but a number alone can be in another name, too.
        if ((isWritten && token.unit) || isShown(token.value) || isWritten) continue
        rows.push({ goodsName: nameBeside(index), quantity: token.value, unit: token.unit, price: '', remark: '' })
      }
      // Numbers that were taken for a part of a name, a remark or the like, as in NGK4支 and 雪碧：20不用送.
      const isComplete = rows.every(({ quantity }) => quantity !== '')
      for (const [index, { kind, text }] of all.entries()) {
        if (['figure', 'price', 'change', 'gap'].includes(kind)) continue
        // Where no row lacks a quantity, 302室 in a clause of its own is none.
        const previous = all[index - 1]
        const isAtStart = !previous || (previous.kind === 'gap' && ['comma', 'line'].includes(previous.separator))
        const numbers = text.match(isAtStart && isComplete ? countedNumbers : anyNumbers) ?? []
        const lost = numbers.filter((written) => !isInText(written) && !isShown(valueOf(written)))
        const before = textOf(all.slice(phraseAround(index)[0], index))
        const goodsName = `${/\d/.test(before) ? '' : before}${unmask(text)}`.trim()
        if (lost.length) rows.push({ goodsName, quantity: '', unit: '', price: '', remark: '' })
      }
    }

    for (const { start, end, span } of toSegments(tokens)) {
      if (current.length) asides[start].forEach(apply)
      else earlyAsides.push(...asides[start])
      if (!span) {
        skip(tokens[start])
        continue
      }
      endSkipped()
      // In 更正:可乐8箱 the goods may have been ordered before the last one.
      if (span.action === 'change' || (isReplacing && span.names.length === 1 && span.quantity)) change(span)
      else if (span.action === 'rename') rename(span)
      else if (span.action === 'cancel') span.names.forEach(cancel)
      else add(span)
      if (span.isQuestion) questions.push(...current)
      ;[isReplacing, isSameSentence, isDirectlyAfterRow] = [false, true, true]
      isAfterCancelled = span.action === 'cancel'
      // Text in parentheses belongs to the greeting or the heading there.
      earlyAsides.filter(({ kind }) => kind !== 'remark').forEach(apply)
      earlyAsides = []
      asides
        .slice(start + 1, end)
        .flat()
        .forEach(apply)
    }
    endSkipped()
    asides.at(-1)!.forEach(apply)
    for (const row of rowsWithTotal) {
      const [price, quantity] = [Number(row.price), Number(row.quantity) + piecesBeside(row)]
      if (isTotalPrice(price, quantity, usualPrices(row.goodsName, row.unit))) row.price = round(price / quantity, 12)
    }
    for (const [pieces, { price, unit }] of packagesOf)
      if (typeof price === 'number') pieces.price ||= pricePer(price, unit)
    questions.filter((row) => row.quantity === '').forEach(remove)
    rows.filter(isRepeated).forEach((row) => rows.splice(rows.indexOf(row), 1))
    for (const { row, others } of withdrawn)
      if (rowsOf(row.goodsName).every((other) => others.includes(other)))
        rows.push({ ...row, quantity: '', remark: `${row.quantity}${row.unit} ${row.remark}`.trim() })
    addMissing()
    addLostNumbers()
    return withoutTotals(rows, varietyRows)
  }
}
