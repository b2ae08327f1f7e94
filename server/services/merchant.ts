import { currentBook } from '../access/books'
import { settings } from '../core/settings'

/**
 * This server speaks to no payment provider. Whoever runs it can name the one business that has a contract with
 * one; every other has no merchant. Money that comes in that way is booked by hand, like any other.
 */
export function merchantOfBook() {
  const { name, number, link } = settings.merchant
  return number && name === currentBook().companyName ? { name, number, link } : undefined
}

export function isMerchant(name: string, number: string): boolean {
  const merchant = merchantOfBook()
  return merchant?.name === name && merchant.number === number
}
