import { currentBook } from '../access/books'
import { settings } from '../core/settings'

/**
 * The merchant account of the current account book at a payment provider. The settings of the server can name one
 * business with such an account; all others have none. The server does not contact the provider, so payments are booked
 * by hand.
 */
export function merchantOfBook() {
  const { name, number, link } = settings.merchant
  return number && name === currentBook().companyName ? { name, number, link } : undefined
}

/** Whether name and number are those of the merchant account of the current book. */
export function isMerchant(name: string, number: string): boolean {
  const merchant = merchantOfBook()
  return merchant?.name === name && merchant.number === number
}
