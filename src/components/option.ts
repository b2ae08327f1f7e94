/** One of several things that the user can choose. */
export interface Option<T = string> {
  value: T
  text: string
  disable?: boolean
}
