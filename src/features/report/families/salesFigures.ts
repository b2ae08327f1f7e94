/** The columns for sales figures, which follow those for the goods or the handler. */
export const salesFigures = `
  销售数量 saleNum number custom
  销售均价 saleAveragePrice unitPrice custom
  销售金额 salePrice unitPrice custom
  折后均价 discountAveragePrice unitPrice custom
  折后金额 discountPrice price custom
  含税均价 taxAveragePrice unitPrice
  含税金额 taxPrice price custom
  税额 taxAmount price
  成本均价 costAveragePrice unitPrice
  成本金额 costPrice price
  赠品数量 giftNumber number
  赠品金额 giftPrice price
  毛利 grossProfit price
  毛利率(%) grossProfitRate`
