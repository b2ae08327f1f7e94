/** States of an account book until its opening balances are complete. Any other value counts as `notChosen`. */
export const openingStates = { notChosen: 0, entering: 1, opened: 3 }

/** Ways to start an account book: with opening balances, or at once without any. */
export const openingWays = { withData: 1, atOnce: 2 } as const
