/** A line of an order recognised from text, speech or a picture. Details that it does not mention are empty. */
export interface RecognisedRow {
  goodsName: string
  quantity: number | string
  unit: string
  /** Per unit of the quantity, or with another unit, as in 22.5/盒. */
  price: number | string
  remark: string
}
