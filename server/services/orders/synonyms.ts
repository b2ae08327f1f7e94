/** Customers have other names for many a goods than the book. */

/** Each line is one thing; where a name holds another, the longer one comes first. */
const things = [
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

/** Pipes go by inches and their eighths: 4分 is a bore of 15 and an outer width of 20. */
const pipes = Object.entries({ '4分': ['DN15', '20'], '6分': ['DN20', '25'], '1寸': ['DN25', '32'] })

/** The other ways to say a name. */
export function inOtherWords(name: string): string[] {
  let all = [name]
  const offer = (said: string | undefined, others: string[]) => {
    if (said) all = all.flatMap((each) => [each, ...others.map((other) => each.replace(said, other))])
  }
  for (const words of things) {
    const said = words.find((word) => name.includes(word))
    offer(
      said,
      words.filter((word) => word !== said),
    )
  }
  for (const [said, written] of pipes) offer(new RegExp(`(?<![\\d.])${said}`).exec(name)?.[0], written)
  return all.slice(1)
}
