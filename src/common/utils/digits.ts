/** Takes only the digits, at most `most`, since copied phone numbers have blanks, as in +86 138 0000 0000. */
export const typedDigits = (typed: string, most = Infinity): string => typed.replace(/^\+86|\D/g, '').slice(0, most)
