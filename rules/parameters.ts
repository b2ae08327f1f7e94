/** The parameters (settings) of an account book, with their default values. */
export const parameterDefaults = {
  allow_goods_name_repeat: false,
  allow_goods_number_repeat: false,
  allow_goods_bar_code_repeat: false,
  allow_company_express_storehouse_name_repeat: false,
  allow_company_express_storehouse_number_repeat: false,
  option_company_running_account: false,
  show_shorehouse_num: false,
  show_available_num: false,
  enable_storehouse_permission_area: false,
  enable_auto_save_czd_template: false,
  generate_order_number_on_save_or_verify: false,
  allow_storehouse_alarm: false,
  allow_order_overdue_alarm: false,
  sell_below_cost_alarm: false,
  allow_overdue_current_account_alarm: false,
  allow_company_credit_alarm: false,
  salesman_not_received_payment_alarm: false,
  prompt_sales_lower_cost: false,
  prompt_credit_limit: false,
  prompt_print_limit: false,
  enable_price_tracking: false,
  enable_discount_tracking: false,
  allow_multi_line_entry_goods_info: false,
  open_new_order_after_document_saved: false,
  verify_order_after_document_saved: false,
  open_new_order_after_document_verify: false,
  allow_negative_inventory: false,
  prompt_on_save: false,
  prompt_on_verify: false,
  print_after_save_sale: false,
  print_after_verify: false,
  skip_line_after_product_entry: false,
  unit_price_zero_no_prompt: false,
  show_zero_record: false,
  allow_zero_cost: false,
  tax_rate: 0 as number | string,
  vat_rate: 0 as number | string,
  unit_price: '0.00',
  num: '0.00',
  price: '0.00',
  sales_status: true,
  business_statement: true,
  separator: false,
  store: '',
}

/** The options for the number of decimal places in quantities, prices and amounts. */
export const decimalPatterns = ['0', '0.00', '0.0000', '0.00000000', '0.000000000000']

/**
 * Inferred from the defaults, so a new parameter needs an entry only there. Plain literals widen:
 * `false` gives `boolean` and '0.00' gives `string`, while the casts on `tax_rate` and `vat_rate`
 * let these two hold a number or a text.
 */
export type Parameters = typeof parameterDefaults
/**
 * The union of the exact keys, unusual spellings such as `show_shorehouse_num` included. Renaming
 * a key turns each use of the old name that is typed with this union into a type error.
 */
export type ParameterCode = keyof Parameters

/** A parameter, as the server returns it. */
export interface ParameterEntry {
  /**
   * Any text, not a `ParameterCode`, so it has to be narrowed before it can index `Parameters`.
   */
  code: string
  /**
   * Not tied to the type of the default under the same code; the compiler demands a check or a
   * cast before use.
   */
  value: unknown
  options?: string
}
