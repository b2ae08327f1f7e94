/** One line of an order, as it was read from a text, a recording or a picture. What the order does not say is empty. */
export interface RecognisedRow {
  goodsName: string
  quantity: number | string
  unit: string
  price: number | string
  remark: string
}
