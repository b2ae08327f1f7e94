import { countingCharacters, figure } from './numerals'

/** Removes telephone numbers, addresses, names of people, dates and totals from an order. */

// A word ends before a placeholder (\ue000-\uf8ff), which stands for the name of a goods.
const word = String.raw`[^\s,;。!?()、\ue000-\uf8ff]`
const orderingVerb = String.raw`(?=[要订需买拿来想说]|下单|发货|$|[\s,;。!?()\ue000-\uf8ff])`

const day = String.raw`(?:\d{4}[-/.年])?(?:0?[1-9]|1[0-2])(?:月|[-/.](?=\d+日))(?:3[01]|[12]\d|0?[1-9])(?:[日号](?!\p{Script=Han}*(?:楼|仓|店))|(?!\d))`
const longDay = String.raw`\d{4}\s?[-/.年]\s?\d{1,2}\s?[-/.月]\s?\d{1,2}[日号]?`
const weekday = '(?:下*个?|这|本)?(?:周|星期|礼拜)[一二三四五六日天](?![\\p{Script=Han}]{0,2}(?:刀|服))'
const nearDay = '(?:[今明后][天日早晚](?!下)|月底|年前)'
const timeOfDay = '(?:早上|上午|中午|下午|晚上|傍晚|凌晨)'
const hour = String.raw`(?:\d{1,2}|[一二两三四五六七八九十]{1,3})点(?:钟|半|\d{1,2}(?:分|(?![斤公箱包袋个件盒瓶桶条])))?(?![\d一二三四五六七八九式])`
/** But 平垫M8:50 and 弯头20:15个 are a size and a quantity. */
const clock = String.raw`(?<![\da-z#])\d{1,2}:\d\d(?::\d\d)?(?!\d|\s*[${countingCharacters}](?:[\s,;。]|$))`
const dateBeforeClock = String.raw`\d{1,2}[-/.]\d{1,2}(?=\s+${clock})`
/** A date or time. */
export const when = `(?:${longDay}|${dateBeforeClock}|${day}|${weekday}|${nearDay}|${timeOfDay}|${clock}|${hour})`
const deliveryVerb =
  '(?:之?前|以前|左右|内)?(?:必须|一定|就?要|能|麻烦)?(?:给我|帮我)?(?:送到|送达|送来|送货|发货|发出|到货|交货|送|发|到|用)?'

/** As in 不要送货 and 休息别送. It is a remark, which needs its date. */
export const refusedDelivery = String.raw`\p{Script=Han}{0,4}?(?:不要|不用|不能|不|别)再?(?:送|发(?!泡))`

const road = String.raw`(?:路|街|道|巷|弄|村|镇|区|园|大厦|广场|市场|工地)`
const houseNumber = String.raw`\d+(?:(?:-\d+)*(?:号|弄|幢|栋|座|室|楼|层|单元|门|铺)|(?:-\d+)+|(?<=村\d+)[组队])`

const people =
  '(?:客户|客人|顾客|联系人|收货人|收件人|收货方|购货单位|经手人|制单人?|业务员|开单人?|供应商|供货商|公司|单位名称)'

/** Regular expressions of the irrelevant texts. `unit` is that of a unit. */
const irrelevant = (unit: string) => {
  // Where a quantity follows without a separator, as in 送到后厨可乐3箱, nobody can know where the goods' name begins.
  const noGoods = String.raw`(?!${word}*?(?:${figure}\s*${unit}|(?<!${road}|[号弄幢栋座室楼层元门铺\d-])\d{1,5}(?=[\s,;。]|$)))`
  // In 货款已付 10斤土豆 the number belongs to the goods. So it does in 一共10斤土豆, if nothing was counted before.
  const countedGoods = String.raw`[:\s]*${figure}\s*${unit}(?:[\ue000-\uf8ff]|(?<!块)(?![货的])\p{Script=Han}{1,8}[\s,;、]+${figure}\s*${unit})`
  return [
    // Telephone numbers, other contacts and the numbers of bills.
    String.raw`(?:(?:联系)?(?:电话|手机|微信)号?码?|tel|phone|[☎📞])?[:\s]*(?<!\d)(?:\+?86[-\s]?)?1[3-9]\d[-\s]?\d{4}[-\s]?\d{4}(?!\d)`,
    String.raw`(?:(?:联系)?电话|传真)?[:\s]*(?<!\d)(?:0\d{2,3}[-\s]\d{3,4}\s?\d{4}|400-?\d{3}-?\d{4})(?!\d)`,
    String.raw`(?:订单|单据|销售|采购|送货)?(?:单号|编号|订单号)[:\s]*(?=[\w-]*\d)[\w-]+|\bno[.:]\s*\d[\w-]*`,
    String.raw`(?:微信|wx|vx|qq)号?[:\s]*[a-z\d][\w-]{4,}`,
    // Postcodes, model years (2024年新款, but not the style 8801款) and special offers (买十送一).
    String.raw`邮编[:\s]*\d{6}|(?:20[12]\d年?|\d{4}年)新?款的?|买\s*\d+\s*[送赠]\s*\d+`,
    // Delivery addresses.
    String.raw`(?:(?:收货|送货|收件|发货|配送)?地[址点]|送到|发到|寄到|送往|发往|寄往)[:\s]*${noGoods}${word}*(?:\s+${noGoods}${word}*(?:${road}|[室楼幢栋号])${word}*)*`,
    String.raw`到${word}{0,12}?${road}${houseNumber}(?:${noGoods}${word}{0,12})?`,
    String.raw`(?<=^|[\s,;:。])(?!${figure}\s*${unit})${word}{2,24}?${road}${houseNumber}(?:${noGoods}${word}{0,12})?`,
    // Who orders: up to the verb of ordering, as in 客户张三要…
    String.raw`${people}(?:名称?|姓名)?\s*:\s*${noGoods}${word}*`,
    String.raw`(?<=^|[\s,;。])(?:${people}|姓名)\s*(?!\d)${noGoods}${word}{1,12}?${orderingVerb}`,
    // Dates, times and periods.
    String.raw`(?:(?:(?:下单|送货|交货|订货|制单)?(?:日期|时间))[:\s]*)?${when}(?:\s*${when})*${deliveryVerb}(?!${word}{0,6}?${refusedDelivery})`,
    String.raw`^\s*(?:0?[1-9]|1[0-2])[./](?:3[01]|[12]\d)(?=\s+\S|[订要到送发补])`,
    // The amount of a row, as in 20卷 × 2.3 = 46.
    String.raw`(?<=\d\s*)=\s*¥?\d+(?:\.\d+)?\s*元?(?=\s|$|[,;。])`,
    // More dates and periods.
    String.raw`(?<=^|\s)(?:0?[1-9]|1[0-2])/(?:3[01]|[12]\d|0?[1-9])(?=\s*$)`,
    String.raw`(?:下单|送货|交货|订货|制单)?日期[:\s]*`,
    // But in 柠檬 50 地址不变 the number is a quantity.
    String.raw`${figure}(?:[^\S\n]*个?(?:小时|分钟|钟头|个月(?!结)|星期|天|人(?=[来去要吃用,;。\s]|$)|位(?=${word}{0,2}(?:师傅|客)))|(?:[^\S\n]*个)?(?:工地|地方|地址))(?:之?内|以?[前后]|左右)?(?:送到|到|送|来)?`,
    // Totals and payments.
    String.raw`(?:以上)?(?:(?:一共|总共|合计|共计|总计|小计|(?<=^|[\s,;。])共)(?!(?<!\d\s*${unit}[^]*)${countedGoods}|[:\s]*${figure}\s*${unit}[\ue000-\uf8ff])|(?:总价|总金额|总额|金额|货款|运费|定金|订金|押金|已付|预付|实付款?|应付款?|实收|应收|优惠|余额|欠款)(?!${countedGoods}))(?:是|为)?[:\s]*(?:人民币)?¥?\s*${figure}\s*(?:元整?|块钱?|${unit}(?:\s*¥?\d+(?:\.\d+)?(?:元|块钱?)?(?=[\s,;。]|$))?|[种样])?`,
    String.raw`(?:转账|转了|付了|预算)\d+(?:\.\d+)?(?:元|块钱?)?(?=[\s,;。]|$)`,
    String.raw`(?<=^|\s)(?:合\s*计|总\s*计|小计)[:\s\d.,¥元]*`,
  ]
}

/** Matches the text before a position inside a remark. Remarks are kept as they are. */
const endsInRemark = /备注[^\n]*$|\([^)\n]*$/

/** A word with a colon at the beginning of a line. It may be a speaker (王姐:), a goods (安全帽:) or a field (备注:). */
const speakerLabel = new RegExp(
  String.raw`^\s*(?:\[[^\]]*\]\s*)?([^\d:\s,;、\ue000-\uf8ff][^\d:,;、\ue000-\uf8ff]{0,11}):\s*(?=\S|$)`,
  'gmu',
)
const startsWithVariety = /^(?:[红黄蓝绿黑白灰银金橙紫粉棕青大中小][色号]?|[xsml]+码?)?\s*\d/iu
/** What comes back, or is free, is not sold. With this word the name fits no goods, so that the page asks. */
const isNoOrder = /^(?:退|换|取消|不要|赠|免费)/
const isGoodsLabel = /^(?:备注|说明|单价|价格|价|更正|(?:数量)?有(?:变化?|改动))$/
/** Field labels, as in 品名:生料带 数量:5 单位:卷. */
const fieldLabels =
  /(?:品名|(?:商品|产品|货品)?名称|商品|货品|产品|规格|型号|颜色|尺码|尺寸|(?:订购?|采购)?数量?|单位)\s*:/g

export function withoutIrrelevantText(text: string, unit: string, isGoods: (name: string) => boolean): string {
  return text
    .replace(new RegExp(irrelevant(unit).join('|'), 'gimu'), (match: string, ...groups: unknown[]) => {
      const [place, whole] = groups.filter((each) => each !== undefined).slice(-2) as [number, string]
      const before = whole.slice(0, place)
      if (endsInRemark.test(before)) return match
      // In 安全帽红色 共10顶 the total is the quantity of the row.
      const isQuantity =
        /^[一总]?共[^元块]*$/.test(match) && /[^\s\d][^\n\d]*$/.test(before) && !/\d[^\n]*$/.test(before)
      return isQuantity ? match.replace(/^[一总]?共/, ' ') : '\u0001'
    })
    .replace(/【[^】]*(?:订|单|通知|群|公告|急)[^】]*】/g, '\n')
    .replace(/[【】]/g, ' ')
    .replace(fieldLabels, ' ')
    .replace(
      /[两三四五六](?:种颜)?色(?=[\ue000-\uf8ff]|的?各)|也[是要]|(?:没有|[没缺]货)(?:的话)?就(?:算了?|不[要用]了?|取消)|有的话|(?:颜色|尺码)(?=[a-z\d红黄蓝绿黑白灰])/gi,
      ' ',
    )
    .replace(speakerLabel, (label, name: string, place: number, whole: string) => {
      const rest = whole.slice(place + label.length).split('\n')[0]
      if (isNoOrder.test(name.trim())) return name
      const isForEach = /每[样种款]|各|一样/.test(name)
      return isForEach ||
        isGoodsLabel.test(name.trim()) ||
        isGoods(name.trim()) ||
        (startsWithVariety.test(rest) && !/要$|[订下报清购]单$|[要订到发补进]货$/.test(name))
        ? label
        : ''
    })
    .replaceAll('\u0001', '\n')
}
