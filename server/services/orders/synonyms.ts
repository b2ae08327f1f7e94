/** Synonyms, for customers who call a goods by another name than the book. */

/** Each text lists the names of one thing. A name that contains another one comes before it. */
const synonyms = [
  ...[
    '螺丝刀 起子 改锥',
    '钢丝钳 老虎钳',
    '膨胀螺栓 膨胀螺丝',
    '螺母 螺帽',
    '垫圈 垫片',
    '扎线带 扎带',
    '合页 铰链',
    '自攻螺丝 自攻钉 自攻丝',
  ],
  ...['单开 一开', '双开 二开 两开', '插线板 接线板 拖线板 插排 排插', '电工胶布 电工胶带 绝缘胶布 绝缘胶带'],
  ...['球泡灯 球泡 灯泡', '铜线 电线', '测电笔 试电笔', '水龙头 龙头', '生料带 生胶带', '硅酮胶 玻璃胶', '毛刷 刷子'],
  ...[
    '滚筒刷 滚筒',
    '漏电保护器 漏电开关 漏电',
    '防护眼镜 护目镜',
    '充电电钻 手电钻',
    '西红柿 番茄',
    '土豆 马铃薯',
    '方便面 泡面',
  ],
].map((line) => line.split(' '))

/** Pipe sizes in inches and eighths of an inch (分): 4分 is an inner diameter of 15 mm and an outer one of 20 mm. */
const pipes = Object.entries({ '4分': ['DN15', '20'], '6分': ['DN20', '25'], '1寸': ['DN25', '32'] })

/** A name with many synonyms would have billions of variants. */
const mostVariants = 100

/** Other names for the same thing, without the given one. */
export function inOtherWords(name: string): string[] {
  let variants = [name]
  const addVariants = (match: string | undefined, others: string[]) => {
    if (match && variants.length * (others.length + 1) <= mostVariants)
      variants = variants.flatMap((each) => [each, ...others.map((other) => each.replace(match, other))])
  }
  for (const words of synonyms) {
    const match = words.find((word) => name.includes(word))
    addVariants(
      match,
      words.filter((word) => word !== match),
    )
  }
  for (const [match, written] of pipes) addVariants(new RegExp(`(?<![\\d.])${match}`).exec(name)?.[0], written)
  return variants.slice(1)
}
