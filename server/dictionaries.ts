import { billKinds } from '../src/common/bill/kinds'

/** The lists of coded values that a phone takes along when its user signs in. */
export const dictionaries = {
  document_type: Object.entries(billKinds).map(([value, { name }]) => ({ text: name, value })),
}
