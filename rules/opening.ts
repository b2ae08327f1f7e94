/** How far the opening of an account book is. Every other state says that the way is not chosen yet. */
export const openingStates = { notChosen: 0, entering: 1, opened: 3 }

/** The opening data are entered first, or the book is opened at once without any. */
export const openingWays = { withData: 1, atOnce: 2 } as const
