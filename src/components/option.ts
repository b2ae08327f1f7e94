/** An option of a picker, chip group or filter. */
export interface Option<T = string> {
  value: T
  text: string
  disable?: boolean
}
