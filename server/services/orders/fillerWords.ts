import { noPlaceholder, placeholder } from './nameMasking'

/** Recognises the filler words that people write around the name of a goods, such as 老板，给我来…吧，谢谢. */

// The lookaheads exclude names that begin with one of these words, such as 加湿器, 先锋 and 请柬.
const verb =
  '(?:要|来|发(?![电酵热光夹胶票])货?|送(?!风)货?|拿(?!铁)|订(?!书)购?|买|进货|加(?![湿热油多厚长固])|带(?![鱼子])|下单|补(?![水血光胎漆墙丁])货?|配(?![电件]))' +
  '(?:过来|点|些|一下|个)?'
const salutation =
  '老板娘?|.[总哥姐](?=[\\s给帮麻请我])|[你您]好|麻烦[你您]?|请?问一?下?|帮我们?|帮忙|给我们?|[我你]们|我|这边|那边'
const when = '这次|上次|[前昨今明后]天|[上下]午|刚才|刚刚|之前|上面'
const connective =
  '说的|看看|有没有|一半|还有?|另外|然后|以及|顺便|那[个种款]?|这个|对了|配套的?|以下(?:商品|货品|货物|产品)?|如下|共|零$|[和跟与、:]'
const adverb = `(?:请|再|先|想|需|就|也|是|都)(?=${verb}|[给帮把准安]|\\s|$|${placeholder.source})`
const leadingFiller = new RegExp(
  String.raw`^(?:[\s,]|(?:${salutation}|${when}|${connective}|${adverb})(?:${verb})*|要|(?:${verb})+(?=[\s:\d]|$|${placeholder.source}))+`,
)
/** They are removed one by one, since an expression for all of them would try each way to divide them. */
const trailingFiller = new RegExp(
  [
    String.raw`[\s:、,x*×-]+|数量|给我|过[来去]|也|那[种款个]|这[种款]|[吧啊呀哈了]|谢谢[你您]?|麻烦[你您]?|[一总]共|大概|大约|约|(?<=.)是|照旧|照常|至少|最少|差不多|多谢|辛苦了?|尽快|急用?`,
    String.raw`的?(?:(?:给我|再|先|也|还|都)*[要来拿加补送]|再[发带])(?:个|一?[点些])?`,
    String.raw`(?<=.)(?<![送发寄])到\p{Script=Han}+`,
    '快?(?:没有?|用完|卖完|不够)了?',
    '[还现在]*有(?:没有)?现?货?[吗嘛么没]|有没有现?货?|有的话|还[剩有]+[几多][个少]|什么价格?|(?<=[\\s,])我',
  ]
    .join('|')
    .replace(/^.*$/s, '(?:$&)$'),
  'u',
)

function withoutTrailingFiller(words: string): string {
  const rest = words.replace(trailingFiller, '')
  return rest === words ? words : withoutTrailingFiller(rest)
}

/**
 * Before and after the full name of a goods in the book, which a placeholder stands for, more words can be removed
 * safely, as in 我这边工地要安全帽 and 球泡不错.
 */
const anyName = placeholder.source
const beforeName = new RegExp(`^${noPlaceholder}*(?:[要缺订买补送发拿来]|急用|说的)(?=${anyName})`)
const afterName = new RegExp(
  `(?<=${anyName}[^\\s,]{0,6})(?:质量|效果|用着)?(?:各种|不错|不够|好用|快?没|挺|有货|什么|怎么|多少)[^\\d${anyName.slice(1, -1)}]*$`,
)

/** Removes the filler words before and after a name. */
export const withoutFiller = (words: string) =>
  withoutTrailingFiller(words.replace(beforeName, '').replace(afterName, '').replace(leadingFiller, ''))
    .replace(/^的/, '')
    .replace(/\s+/g, ' ')
    .trim()

/** The text after a request that begins with a place or a person: 地漏 in 5号工地送地漏 and in 老王你那个地漏. */
export const afterRequest = (name: string) =>
  /(?:(?:^|[地店家仓点处里我们楼部校院司厂队还再也都需想])[送要发来买订拿补配]|那[个种款])(.+)$/.exec(name)?.[1]

/** Whether a text is small talk rather than a name. Goods in the book with such a name must be looked up first. */
export const isChatter = (text: string) =>
  /没有|多少|多谢|^好的|可以|在不|安排|发票|老地方|[付结记转]账?款?$|^缺|仓库|^送|^急|(?:[吗呢嘛货单到要送发拿来订用]|师傅|工地)$/.test(
    text,
  )

/** Whether a remark says that the goods come back. */
export const isReturned = (remark: string) => /^\(?(?:退|换)[货掉回]?\)?$/.test(remark.trim())

export const isQuestion = (text: string) => /行不行|便宜[点些]|怎么|多少|[吗呢]$/.test(text)
