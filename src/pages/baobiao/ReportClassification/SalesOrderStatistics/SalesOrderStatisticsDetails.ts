import { columns, extensions, groups } from '@/features/report/columns'
import { detailViews } from '@/features/report/detail'

const figures = `
  订货数量 allNumber number sortable
  订货金额 allPrice price sortable
  已发货数量 deliverNumber number sortable
  已发货金额 deliverAmount price sortable
  终止数量 terminationQuantity number sortable
  终止金额 terminationAmount price sortable
  未发货数量 notDeliverNumber number sortable
  未发货金额 notDeliverAmount price sortable`

export default detailViews([
  {
    table: '销售订单统计-按商品汇总',
    heading: '详情',
    columns: groups(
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
          已发货数量 deliverNumber number sortable fixed
          金额 deliverAmount price sortable fixed
          终止数量 terminationQuantity number sortable fixed
          金额 terminationAmount price sortable fixed`),
      },
      {
        props: 'dzx',
        label: '待执行',
        columns: columns(`
          未发货数量 notDeliverNumber number sortable fixed
          金额 notDeliverAmount price sortable fixed`),
      },
      { props: 'kzsx', label: '扩展属性', columns: columns('', extensions.goods()) },
    ),
  },
  {
    table: '销售订单统计-按客户汇总',
    heading: '详情',
    columns: columns(
      `
      客户编号 companyNumber sortable
      客户名称 companyId_dictText sortable
      ${figures}`,
      extensions.company(),
    ),
  },
  {
    table: '销售订单统计-按经手人汇总',
    heading: '详情',
    columns: columns(`
      人员编号 personNo sortable
      经手人 userId_dictText sortable
      ${figures}`),
  },
])
