import { accAddMoreParam, round } from '@rules/exact'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { choicesIn } from './matching'
import { placeholder } from './nameMasking'
import type { NameLookup } from './nameReader'
import { pricePer } from './numerals'
import { segmenter, type Segment } from './segments'
import type { Span } from './spans'
import { certainty, type Figure, type Token } from './tokens'
import { withoutFiller, isChatter, isQuestion, isReturned } from './fillerWords'
import { addUnreadText } from './unreadText'

/** Builds the rows of an order from its tokens. Later tokens can complete, correct or cancel earlier rows. */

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

/** Reads the tokens of one order. */
class OrderReader {
  private readonly rows: RecognisedRow[] = []
  /** Rows of which the order writes only the variety, as 黄色 after 安全帽. */
  private readonly varietyRows = new Set<RecognisedRow>()
  /** Rows whose price may be that of the whole row. */
  private readonly rowsWithTotal = new Set<RecognisedRow>()
  /** The rows of single pieces, each with that of the whole packages: 3片 and 5箱 in 墙砖5箱3片. */
  private readonly packagesOf = new Map<RecognisedRow, RecognisedRow>()
  /** Rows from questions such as 生料带有货吗. They are dropped in the end if no quantity has followed. */
  private readonly questions: RecognisedRow[] = []
  /** The rows to which the next price, remark or correction applies. */
  private current: RecognisedRow[] = []
  /** Asides before the first row. */
  private earlyAsides: Token[] = []
  /** Whether the next row replaces the current ones, as after 不对. */
  private isReplacing = false
  /** Whether that is only announced, as by 更正: the next row corrects one of the same goods, and replaces no other. */
  private isCorrecting = false
  private isSameSentence = false
  /** Whether there has been no text since the last row. */
  private isDirectlyAfterRow = false
  /** Whether a goods was cancelled last: in 手套3双,铁丝不要了,换成麻绳 the next one does not replace 手套. */
  private isAfterCancelled = false
  /** Consecutive skipped tokens, read together. */
  private skipped: Token[] = []
  /** Texts with goods that need no row, since they were cancelled, replaced or only asked about. */
  private readonly dismissed: string[] = []
  /**
   * Rows that a text has cancelled or replaced. It may be about something else, as in 昨天的取消 and 改成下午送, so the user
   * sees them without a quantity, unless the order names them again. `others` are the rows that were there already.
   */
  private readonly withdrawn: { row: RecognisedRow; others: RecognisedRow[] }[] = []
  /** Quantities that others have replaced, as the first one in 雪碧3箱,改成5箱. */
  private readonly corrected: RecognisedRow['quantity'][] = []
  /** Names of which the order has changed the variety, as in 安全帽红色10顶,改成黄色的. */
  private readonly varied: string[] = []

  constructor(private readonly names: NameLookup) {}

  private remove(row: RecognisedRow): void {
    this.dismissed.push(row.goodsName)
    // Unless it was a heading, which is no longer there.
    if (this.rows.includes(row)) this.rows.splice(this.rows.indexOf(row), 1)
    this.current = this.current.filter((other) => other !== row)
  }

  private withdraw(cancelled: RecognisedRow[]): void {
    cancelled.forEach((row) => this.remove(row))
    this.withdrawn.push(...cancelled.map((row) => ({ row, others: [...this.rows] })))
  }

  private goodsNameFor(name: string): string {
    const { goods, isSure } = this.names.matchOf(name)
    return isSure ? goods[0].goodsName : name
  }

  /** Whether a row has the colour and the size that a text names, if these are chosen on the bill. */
  private hasChoices(row: RecognisedRow, text: string): boolean {
    const { goods, isSure } = this.names.matchOf(row.goodsName)
    const chosen = isSure ? choicesIn(row.goodsName, goods[0]) : []
    return chosen.every((choice, index) => [undefined, choice].includes(choicesIn(text, goods[0])[index]))
  }

  private fullName(name: string): string {
    const last = this.rows.at(-1)
    return last ? this.names.varieties.completeName(last.goodsName, name) : name
  }

  /** The pieces beside whole packages as a part of a package: 0.375 for the 3片 in 墙砖5箱3片. */
  private piecesBeside(row: RecognisedRow): number {
    const [pieces] = [...this.packagesOf].find(([, packages]) => packages === row) ?? []
    const scale = (unit: string) => this.names.scaleOf(row.goodsName, unit) ?? 1
    return pieces ? (Number(pieces.quantity) * scale(pieces.unit)) / scale(row.unit) : 0
  }

  /** The existing rows that a name may refer to: 安全帽 may refer to 安全帽 红色. */
  private rowsOf(text: string): RecognisedRow[] {
    const name = this.fullName(text)
    return this.rows.filter((row) => {
      const rowGoods = this.goodsNameFor(row.goodsName)
      const isSame =
        rowGoods === this.goodsNameFor(name) ||
        this.names.matchOf(name).goods.some(({ goodsName }) => goodsName === rowGoods)
      return isSame && this.hasChoices(row, text)
    })
  }

  /** Whether a name means one of several goods that another one may mean: 18回路 is a kind of 配电箱. */
  private isKindOf(name: string, other: string): boolean {
    const [one, several] = [name, other].map(this.names.matchOf)
    return one.isSure && !several.isSure && several.goods.includes(one.goods[0])
  }

  private addRemark(row: RecognisedRow, text: string): void {
    row.remark = `${row.remark} ${text}`.trim()
  }

  /**
   * Adds a text to the current rows: to the name if it identifies the goods, as in 牛奶10箱,要蒙牛的, or else as a remark.
   */
  private describe(text: string): void {
    const { matchOf, varieties } = this.names
    for (const row of this.current) {
      const longerName = row.goodsName + text
      const identifiesGoods = varieties.isVariety(text) || matchOf(longerName).isSure
      const isChoice = matchOf(longerName).isSure && Boolean(matchOf(longerName).goods[0].choices?.length)
      // The text adds nothing: 4寸筒灯 already means the one of 9瓦.
      const [kind, plain] = [longerName, row.goodsName].map((name) => this.goodsNameFor(name))
      if (kind === plain && !isChoice) continue
      // In 拖鞋10箱(加厚) the goods is 拖鞋 加厚 or 加厚拖鞋, even if the book has 拖鞋, too.
      const isKind = kind.startsWith(`${plain} `) || kind.endsWith(plain)
      if (isChoice) row.goodsName = longerName
      else if (identifiesGoods && (isKind || !matchOf(row.goodsName).isSure)) {
        this.varied.push(row.goodsName)
        row.goodsName = longerName.replace(/的$/, '')
      } else this.addRemark(row, text)
    }
  }

  /** Cancels the rows that a text such as 不要地漏了 names. Without such rows it is a remark. */
  private exclude(text: string): void {
    const [, name] = /^(?:不要|别要|别拿|取消)(.*[\p{L}\d].*?)了?$/u.exec(text) ?? []
    const cancelled = name ? this.rowsOf(name) : []
    this.withdraw(cancelled)
    if (!cancelled.length) this.describe(text)
  }

  /**
   * Sets the price of the current rows. Colours and sizes that are chosen on the bill have one price, so in 军绿165 2套
   * 藏青165 3套 105元 it is that of the rows before, too.
   */
  private setPrices(price: RecognisedRow['price'], mayBeTotal = false): void {
    const { rows, current } = this
    const last = rows.at(-1)
    const { goods, isSure } = this.names.matchOf(last?.goodsName ?? '')
    const isGroup = isSure && goods[0].choices?.length && current.includes(last!)
    const isOther = rows.map((row) => row.price !== '' || this.goodsNameFor(row.goodsName) !== goods[0]?.goodsName)
    const priced = isGroup ? rows.slice(isOther.lastIndexOf(true) + 1) : current
    // In 墙砖5箱3片 96元 the price is that of a 箱. The pieces get theirs in the end.
    for (const row of priced.filter((row) => typeof price === 'string' || !this.packagesOf.has(row))) {
      // In 500克 15元 the price is for all of it.
      const isForAll = typeof price === 'number' && /^(?:克|g|毫升|ml)$/i.test(row.unit) && Number(row.quantity)
      if (!row.price && !isForAll && mayBeTotal) this.rowsWithTotal.add(row)
      row.price ||= isForAll ? round(Number(price) / Number(row.quantity), 12) : price
    }
  }

  private apply(aside: Token): void {
    const { unmask } = this.names
    if (aside.kind === 'price') this.setPrices(pricePer(aside.value, aside.unit), aside.mayBeTotal)
    else if (aside.kind === 'note') this.current.forEach((row) => this.addRemark(row, unmask(aside.text)))
    else if (aside.kind === 'exclusion') this.exclude(unmask(aside.text))
    else if (aside.text) this.describe(unmask(aside.text))
  }

  /** Reads the price of a row that is already there: 大号的13块 after 塑料袋大号10捆. */
  private setPrice([name]: string[], { value, unit }: Figure): boolean {
    const priced = unit === '块' ? this.rowsOf(name) : []
    if (priced.length !== 1 || priced[0].price || priced[0].unit === unit) return false
    priced[0].price = value
    this.current = priced
    return true
  }

  /** Reads 84一箱 after 可乐3箱 as a price, unless the goods has a size 84, as in 羽绒服170两件175一件. */
  private setPriceOfOne([name]: string[], { text, value, unit }: Figure): boolean {
    const last = this.rows.at(-1)
    const isPrice =
      value === 1 && text.startsWith('一') && unit === last?.unit && last.price === '' && /^\d+(?:\.\d+)?$/.test(name)
    const { matchOf } = this.names
    if (!isPrice || !matchOf(last.goodsName).isSure || matchOf(this.fullName(name)).goods.length) return false
    last.price = Number(name)
    return true
  }

  /**
   * The full names that an order means by varieties after several goods: 1.5米的各30条 after 床单、被套1.8米各20条 means both
   * 床单 1.5米 and 被套 1.5米.
   */
  private namesInGroup(spanNames: string[]): string[] {
    const { matchOf, varieties } = this.names
    const all = this.current.flatMap(({ goodsName }) =>
      spanNames.map((name) => varieties.completeName(goodsName, name)),
    )
    // After 安全帽红黄各10顶, 蓝色各5顶 means only one goods.
    const meaningOf = (name: string) => {
      const { goods, isSure } = matchOf(name)
      return isSure ? [goods[0].goodsName, ...choicesIn(name, goods[0])].join() : name
    }
    return [...new Map(all.map((name) => [meaningOf(name), name])).values()]
  }

  private add({ names, quantity, quantities, price, isForEach, isMixed }: Omit<Span, 'score'>): void {
    const { rows } = this
    const { isVariety, completeName } = this.names.varieties
    if (quantity && names.length === 1 && (this.setPrice(names, quantity) || this.setPriceOfOne(names, quantity)))
      return
    const previousName = rows.at(-1)?.goodsName
    // A name without a quantity before its sizes is a heading, not a row.
    if (rows.at(-1)?.quantity === '' && (isVariety(names[0]) || this.isKindOf(names[0], previousName!))) rows.pop()
    // In 牛奶2箱 雪碧3箱,牛奶要新鲜的 the name refers to the row that is there.
    const mentioned = quantity || quantities || this.isReplacing ? [] : names.flatMap((name) => this.rowsOf(name))
    if (mentioned.length) return void (this.current = mentioned)
    const replaced = this.isReplacing && !this.isCorrecting ? this.current : []
    const isOfGroup = isForEach && !this.isReplacing && this.current.length > 1 && names.every(isVariety)
    const fullNames = isOfGroup
      ? this.namesInGroup(names)
      : names.map((name) => (previousName ? completeName(previousName, name) : name.replace(/的$/, '')))
    const added = fullNames.map((goodsName, index) => ({
      goodsName,
      quantity: (quantities?.[index] ?? quantity)?.value ?? replaced[0]?.quantity ?? '',
      unit: (quantities?.[index] ?? quantity)?.unit ?? replaced[0]?.unit ?? '',
      price: '',
      remark: '',
    }))
    this.current = added
    if (isMixed) this.packagesOf.set(added[1], added[0])
    added.forEach((row, index) => (isOfGroup || isVariety(names[index])) && this.varietyRows.add(row))
    if (names.every(isVariety)) replaced.forEach((row) => this.remove(row))
    else this.withdraw(replaced)
    rows.push(...added)
    if (price) this.setPrices(price.value, price.mayBeTotal)
  }

  private change(span: Span): void {
    const { names, quantity } = span
    // In 土豆50斤,价格改成2 the number is no quantity of 土豆.
    if (!names.length && !this.isDirectlyAfterRow) return this.addQuantity(quantity!, quantity!.text)
    const changed = (names.length ? this.rowsOf(names[0]) : this.current).filter((row) => !this.packagesOf.has(row))
    // If several rows match, it is unclear which one to change, so a row is added.
    if (!changed.length || (names.length && changed.length > 1)) return this.add(span)
    this.current = changed
    if (this.changeNumberOfGoods(changed[0], span)) return
    for (const row of changed) {
      this.corrected.push(row.quantity)
      Object.assign(row, { quantity: quantity!.value, unit: quantity!.unit || row.unit })
    }
    for (const [pieces, packages] of this.packagesOf) {
      if (!changed.includes(packages)) continue
      this.corrected.push(pieces.quantity)
      this.remove(pieces)
    }
  }

  /** In 102换成103 both are numbers of goods, if there is one that differs from the ordered one only in this. */
  private changeNumberOfGoods(row: RecognisedRow, { names, quantity }: Span): boolean {
    const goodsName = this.goodsNameFor(row.goodsName)
    const other = /^\d+$/.test(names[0]) && !quantity!.unit && goodsName.replace(names[0], quantity!.text)
    if (!other || other === goodsName || this.names.matchOf(other).goods[0]?.goodsName !== other) return false
    this.varied.push(goodsName)
    row.goodsName = other
    return true
  }

  private rename({ names }: Span): void {
    const changed = names.length > 1 ? this.rowsOf(names[0]) : this.isAfterCancelled ? [] : this.current
    const name = names.at(-1)!
    if (changed.length !== 1) return this.add({ names: [name] })
    const others = this.rows.filter((row) => row !== changed[0])
    const goodsName = this.names.varieties.completeName(changed[0].goodsName, name)
    ;(goodsName === name ? this.dismissed : this.varied).push(changed[0].goodsName)
    if (!this.names.matchOf(goodsName).goods.length) this.withdrawn.push({ row: { ...changed[0] }, others })
    changed[0].goodsName = goodsName
    this.current = changed
  }

  /**
   * Cancels what was ordered last, as in 冲击钻1台 取消, or everything if 都不要了 is a sentence of its own. But 不用了 may
   * answer a question, and 5箱可乐其他不要了 is about other goods.
   */
  private cancelOrdered(text: string): void {
    const isAboutOthers = /(?:其[他它余]|别的)$/.test(this.current.at(-1)?.goodsName ?? '')
    if (!this.isDirectlyAfterRow || /不用|不需要/.test(text) || isAboutOthers) return
    this.withdraw(/^\s*[都全]/.test(text) && !this.isSameSentence ? [...this.rows] : this.current)
  }

  private cancel(name: string): void {
    this.dismissed.push(name)
    const cancelled = this.rowsOf(name)
    this.withdraw(cancelled)
    if (!cancelled.length && this.names.varieties.isVariety(name)) this.describe(`不要${name}`)
  }

  private containsGoods(text: string): boolean {
    const { matchOf, varieties } = this.names
    return placeholder.test(text) || (/\d/.test(text) && matchOf(varieties.stemOf(text)).goods.length > 0)
  }

  /**
   * Gives a quantity without a name to the current row, or to a new row, so that the user notices the missing name.
   */
  private addQuantity(quantity: Figure, firstText: string): void {
    const [row] = this.current
    // In 生料带1卷1.5元,要100卷 the first quantity belongs to the price, and is replaced.
    const lacksQuantity = row?.quantity === '' || (row?.quantity === 1 && row.price && row.unit === quantity.unit)
    if (this.current.length === 1 && lacksQuantity)
      Object.assign(row, { quantity: quantity.value, unit: quantity.unit })
    else if (quantity.value === 1 && row?.price && row.unit === quantity.unit) return
    else this.add({ names: [/^[加零]$/.test(firstText) && row ? row.goodsName : quantity.text.trim()], quantity })
  }

  /** Notes that a question needs no row, as the one about the first goods in 可乐多少钱雪碧3箱 and that of 手套 多少钱. */
  private readQuestion(text: string, hasQuantity: boolean): void {
    if (!hasQuantity) this.dismissed.push(text.replace(/(?<=多少钱|便宜[点些]).*/s, ''))
    if (this.isSameSentence) this.questions.push(...this.current)
  }

  /** Reads the skipped tokens between two rows: a quantity, a name without a quantity, or a remark. */
  private readSkipped(): void {
    const { unmask, matchOf, varieties } = this.names
    const original = this.skipped.map((token) => token.text).join('')
    const text = unmask(withoutFiller(original))
    const quantity = this.skipped.find((token) => token.kind === 'figure' && token.certainty >= certainty.spoken)
    // In 牛奶2箱 雪碧3箱,牛奶要新鲜的 the second clause describes the first row.
    const mentioned =
      /\d/.test(text) || isQuestion(text)
        ? []
        : [...original].filter((each) => placeholder.test(each)).flatMap((each) => this.rowsOf(unmask(each)))
    if (isQuestion(text) || isQuestion(original)) this.readQuestion(text, Boolean(quantity))
    const [row] = this.current
    const identifiesGoods =
      this.current.length === 1 && matchOf(row.goodsName + text).isSure && !matchOf(row.goodsName).isSure
    if (quantity?.kind === 'figure' && quantity.unit !== '块') this.addQuantity(quantity, this.skipped[0].text)
    else if (mentioned.length === 1) {
      this.current = mentioned
      this.addRemark(mentioned[0], unmask(original.replace(placeholder, '').trim()))
    }
    // 安全帽10多顶 has no clear quantity, but the user should see the row.
    else if (this.containsGoods(original) && !isChatter(text) && !isQuestion(text) && !identifiesGoods)
      this.add({ names: [text] })
    else if (
      /\p{L}/u.test(text) &&
      this.current.length &&
      (identifiesGoods || varieties.isVariety(text) || (this.isSameSentence && (isReturned(text) || !isChatter(text))))
    )
      this.describe(text)
  }

  private endSkipped(): void {
    this.readSkipped()
    if (this.skipped.length) this.isReplacing = false
    this.skipped = []
  }

  private skip(token: Token): void {
    if (token.kind === 'words' || token.kind === 'figure') {
      this.skipped.push(token)
      this.isDirectlyAfterRow &&= !/[\p{L}\d]/u.test(withoutFiller(token.text))
      return
    }
    this.endSkipped()
    if (token.kind === 'gap' && token.separator !== 'blank') this.isSameSentence = false
    if (token.kind === 'cancel') this.cancelOrdered(token.text)
    if (token.kind === 'change') {
      this.isReplacing = this.current.length > 0 && this.isDirectlyAfterRow && !this.isAfterCancelled
      this.isCorrecting = /更正|一下/.test(token.text)
    }
  }

  /** Reads a span, with the asides within it. */
  private readSpan(span: Span, asides: Token[]): void {
    this.endSkipped()
    // In 更正:可乐8箱 the goods may have been ordered before the last one.
    if (span.action === 'change' || (this.isReplacing && span.names.length === 1 && span.quantity)) this.change(span)
    else if (span.action === 'rename') this.rename(span)
    else if (span.action === 'cancel') span.names.forEach((name) => this.cancel(name))
    else this.add(span)
    if (span.isQuestion) this.questions.push(...this.current)
    ;[this.isReplacing, this.isSameSentence, this.isDirectlyAfterRow] = [false, true, true]
    this.isAfterCancelled = span.action === 'cancel'
    // Text in parentheses belongs to the greeting or the heading there.
    const early = this.earlyAsides.filter(({ kind }) => kind !== 'remark')
    for (const aside of [...early, ...asides]) this.apply(aside)
    this.earlyAsides = []
  }

  /** Decides which prices are those of whole rows, and gives single pieces the price of their package. */
  private completePrices(): void {
    for (const row of this.rowsWithTotal) {
      const [price, quantity] = [Number(row.price), Number(row.quantity) + this.piecesBeside(row)]
      if (isTotalPrice(price, quantity, this.names.usualPrices(row.goodsName, row.unit)))
        row.price = round(price / quantity, 12)
    }
    for (const [pieces, { price, unit }] of this.packagesOf)
      if (typeof price === 'number') pieces.price ||= pricePer(price, unit)
  }

  /** Removes rows that say nothing, and shows those that were withdrawn and not named again. */
  private completeRows(): void {
    const { rows } = this
    this.questions.filter((row) => row.quantity === '').forEach((row) => this.remove(row))
    /** Whether a row says nothing that another one lacks: the first one of 可乐,可乐要5瓶. */
    const isRepeated = (row: RecognisedRow) =>
      !row.quantity && !row.price && !row.remark && this.rowsOf(row.goodsName).some(({ quantity }) => quantity)
    rows.filter(isRepeated).forEach((row) => rows.splice(rows.indexOf(row), 1))
    for (const { row, others } of this.withdrawn)
      if (this.rowsOf(row.goodsName).every((other) => others.includes(other)))
        rows.push({ ...row, quantity: '', remark: `${row.quantity}${row.unit} ${row.remark}`.trim() })
  }

  read(all: Token[], toSegments: (tokens: Token[]) => Segment[]): RecognisedRow[] {
    const { tokens, asides } = separateAsides(all)
    for (const { start, end, span } of toSegments(tokens)) {
      if (this.current.length) asides[start].forEach((aside) => this.apply(aside))
      else this.earlyAsides.push(...asides[start])
      if (span) this.readSpan(span, asides.slice(start + 1, end).flat())
      else this.skip(tokens[start])
    }
    this.endSkipped()
    asides.at(-1)!.forEach((aside) => this.apply(aside))
    this.completePrices()
    this.completeRows()
    const { rows, dismissed, varied, withdrawn } = this
    const corrected = [...this.corrected, ...withdrawn.map(({ row }) => row.quantity)]
    addUnreadText({ tokens: all, rows, dismissed, varied, corrected }, this.names)
    return withoutTotals(rows, this.varietyRows)
  }
}

/** Returns a function that converts the tokens of an order to rows. */
export function rowReader(names: NameLookup) {
  const toSegments = segmenter(names)
  return (tokens: Token[]) => new OrderReader(names).read(tokens, toSegments)
}
