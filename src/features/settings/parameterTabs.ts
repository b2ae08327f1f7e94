/*
 * Describes the parameter page as plain data: tabs hold cards, and cards hold rows. The `control`
 * of a row decides which other fields it has, so code that narrows on it can rely on `patterns` or
 * `code` being there. Plain switches are built from maps of code to label, and the other controls
 * are written out between them. No parameter is read or saved here.
 */
import { costMethod } from '@rules/goods/choices'
import { decimalPatterns } from '@rules/parameters'

/** The parameters of an account book in the tabs and cards of their page. */

/**
 * `counted` is a switch with a number, `places` a choice of the number of decimals, and `fact` a text that cannot be
 * changed.
 */
export type ParameterRow = { label: string } & (
  | { control: 'switch' | 'counted' | 'number' | 'text'; code: string }
  | { control: 'places'; code: string; patterns: string[] }
  | { control: 'fact'; code?: undefined; value?: string }
)

/**
 * Rows that belong together. Their order in the array is the order in which they are meant to
 * appear.
 */
interface ParameterCard {
  /**
   * Left out on cards without a heading of their own, such as the one about negative inventory.
   */
  title?: string
  rows: ParameterRow[]
  note?: string
}

/**
 * Makes one switch row per key, so `{ allow_negative_inventory: '允许负库存' }` becomes a row with that
 * code and label. The rows follow the written order of the keys; a code made only of digits would
 * break this, since JavaScript lists such keys first.
 */
const switches = (labels: Record<string, string>): ParameterRow[] =>
  Object.entries(labels).map(([code, label]) => ({ control: 'switch', code, label }))

/**
 * The `fact` rows have neither a code nor a value here, so their label is all they carry. A
 * `counted` row follows the spread switches because `switches` can only build plain ones.
 */
const basic: ParameterCard[] = [
  {
    title: '基本信息录入',
    rows: switches({
      allow_goods_name_repeat: '允许商品信息的名称重复',
      allow_goods_number_repeat: '允许商品信息的编码重复',
      allow_goods_bar_code_repeat: '允许商品信息的条形码重复',
      allow_company_express_storehouse_name_repeat: '允许往来单位、物流公司、仓库名称重复',
      allow_company_express_storehouse_number_repeat: '允许往来单位、物流公司、仓库编码重复',
    }),
  },
  {
    title: '基本信息选择',
    rows: switches({
      option_company_running_account: '选择往来单位时显示往来账',
      show_shorehouse_num: '选择商品时显示库存数量',
      show_available_num: '选择商品时显示可用数量',
      enable_storehouse_permission_area: '启用仓库权限范围',
      enable_auto_save_czd_template: '自动保存拆装单模板',
    }),
  },
  {
    rows: [
      { control: 'fact', label: '保存后生成单据编号' },
      { control: 'fact', label: '审核后生成单据编号' },
    ],
  },
  {
    title: '系统报警提示',
    rows: [
      ...switches({
        allow_storehouse_alarm: '允许库存报警',
        allow_order_overdue_alarm: '允许订单超期报警',
        sell_below_cost_alarm: '低于成本价销售报警',
        allow_overdue_current_account_alarm: '允许超期往来账报警',
        allow_company_credit_alarm: '允许往来单位信用额报警',
      }),
      { control: 'counted', code: 'salesman_not_received_payment_alarm', label: '业务员未收付款报警，逾期天数' },
    ],
  },
  {
    rows: [
      ...switches({ prompt_sales_lower_cost: '销售单价低于成本价时提示', prompt_credit_limit: '超出信用额度时提示' }),
      { control: 'counted', code: 'prompt_print_limit', label: '打印超过指定次数时提示，打印次数' },
    ],
  },
]

/**
 * The number of decimals for `数量` leaves out the last of `decimalPatterns`, which `单价` and `金额`
 * keep; `slice` copies, so the shared list stays whole. The cost method comes from the rules as a
 * `fact`, which the user cannot change.
 */
const business: ParameterCard[] = [
  {
    title: '业务单据参数',
    rows: switches({
      enable_price_tracking: '启用价格跟踪',
      enable_discount_tracking: '启用折扣追踪',
      allow_multi_line_entry_goods_info: '允许同一商品信息多行录入',
      open_new_order_after_document_saved: '单据保存后立即开新单',
      verify_order_after_document_saved: '单据保存后立即审核',
      open_new_order_after_document_verify: '单据审核后立即开新单',
    }),
  },
  {
    rows: switches({
      allow_negative_inventory: '允许负库存',
      prompt_on_save: '保存时提示',
      prompt_on_verify: '审核时提示',
    }),
  },
  {
    title: '单据操作',
    rows: [
      ...switches({
        print_after_save_sale: '销售开单保存后立即打印',
        print_after_verify: '单据审核后打印',
        skip_line_after_product_entry: '商品录入后立即跳行',
        unit_price_zero_no_prompt: '入库单、出库单保存时单价为0不提示',
        show_zero_record: '显示为0记录',
        allow_zero_cost: '允许0成本出库',
      }),
      { control: 'fact', label: '成本核算', value: costMethod },
      { control: 'text', code: 'store', label: '商城地址' },
    ],
  },
  {
    title: '单据数据项小数位及显示格式',
    rows: [
      { control: 'number', code: 'tax_rate', label: '税率(%)' },
      { control: 'number', code: 'vat_rate', label: '增值税税率(%)' },
      { control: 'places', code: 'unit_price', label: '单价：', patterns: decimalPatterns },
      { control: 'places', code: 'num', label: '数量：', patterns: decimalPatterns.slice(0, -1) },
      { control: 'places', code: 'price', label: '金额：', patterns: decimalPatterns },
      ...switches({ separator: '单价、金额使用千分位分隔符(1,234.00)' }),
    ],
    note: '注：清空即可取消“数据显示格式”设置',
  },
]

/**
 * The only exported value: a new card reaches the page by joining one of these two lists.
 */
export const parameterTabs = [
  { tab: '基本参数', cards: basic },
  { tab: '业务参数', cards: business },
]
