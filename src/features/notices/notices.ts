/** A message to the user or a piece of product news. */
export interface Message {
  id: string
  titile: string
  msgAbstract: string
  /** Plain text in a message, HTML in the news. */
  msgContent: string
  sendTime: string
  readFlag?: number | string
}
