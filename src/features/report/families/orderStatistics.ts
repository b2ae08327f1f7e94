import { columns, extensions, groups } from '../columns'
import type { CardDefinition } from '../definition'
import { detailViews } from '../detail'
import { figures } from '../figures'

/** Reports that sum up orders by goods, partner and handler. Sales and purchases differ only in names. */

interface OrderWords {
  /** 销售 or 采购. */
  trade: string
  partner: string
  /** The verb for delivering or receiving the goods. `done` and `open` begin the names of the fields for both. */
  verb: string
  done: string
  open: string
}

export const salesWords: OrderWords = {
  trade: '销售',
  partner: '客户',
  verb: '发',
  done: 'deliver',
  open: 'notDeliver',
}
export const purchaseWords: OrderWords = {
  trade: '采购',
  partner: '供应商',
  verb: '到',
  done: 'arrival',
  open: 'notArrival',
}

/** How a row is shown in the list. */
export const orderCard = ({ verb, done }: OrderWords): CardDefinition => ({
  title: ['goodsId_dictText', 'companyId_dictText', 'userId_dictText'],
  figures: figures(`
    订货金额 allPrice price lead
    订货数量 allNumber number
    已${verb}数量 ${done}Number number
    终止数量 terminationQuantity number`),
})

const byGoods = ({ verb, done, open }: OrderWords) =>
  groups(
    {
      props: 'jbxx',
      label: '基本信息',
      columns: columns(`
        序号 xh fixed
        商品编号 goodsNumber sortable
        商品名称 goodsId_dictText sortable fixed
        规格 norms fixed
        单位 unit fixed`),
    },
    {
      props: 'dhqk',
      label: '订货情况',
      columns: columns(`
        订货数量 allNumber number sortable fixed
        金额 allPrice price sortable fixed`),
    },
    {
      props: 'zxqk',
      label: '执行情况',
      columns: columns(`
        已${verb}货数量 ${done}Number number sortable fixed
        金额 ${done}Amount price sortable fixed
        终止数量 terminationQuantity number sortable fixed
        金额 terminationAmount price sortable fixed`),
    },
    {
      props: 'dzx',
      label: '待执行',
      columns: columns(`
        未${verb}货数量 ${open}Number number sortable fixed
        金额 ${open}Amount price sortable fixed`),
    },
    { props: 'kzsx', label: '扩展属性', columns: columns('', extensions.goods()) },
  )

/** The pages for the rows of the three views: by goods, by partner and by handler. */
export function orderStatisticsDetails(words: OrderWords) {
  const { trade, partner, verb, done, open } = words
  const progress = `
    订货数量 allNumber number sortable
    订货金额 allPrice price sortable
    已${verb}货数量 ${done}Number number sortable
    已${verb}货金额 ${done}Amount price sortable
    终止数量 terminationQuantity number sortable
    终止金额 terminationAmount price sortable
    未${verb}货数量 ${open}Number number sortable
    未${verb}货金额 ${open}Amount price sortable`
  const byPartner = `
    ${partner}编号 companyNumber sortable
    ${partner}名称 companyId_dictText sortable`
  const byHandler = `
    人员编号 personNo sortable
    经手人 userId_dictText sortable`
  return detailViews([
    { table: `${trade}订单统计-按商品汇总`, heading: '详情', columns: byGoods(words) },
    {
      table: `${trade}订单统计-按${partner}汇总`,
      heading: '详情',
      columns: columns(byPartner + progress, extensions.company()),
    },
    { table: `${trade}订单统计-按经手人汇总`, heading: '详情', columns: columns(byHandler + progress) },
  ])
}
