/**
 * Parses JSON and replaces each half of a character in its texts, such as the half emoji at the end of a text that was
 * cut. SQLite would extract it as invalid UTF-8, at which the database library ends the process.
 */
export function parseWellFormed(json: string): unknown {
  const wellFormed = (_: string, value: unknown) => (typeof value === 'string' ? Buffer.from(value).toString() : value)
  // Half a character can only be written as an escape sequence, and pages send none.
  return JSON.parse(json, json.includes('\\u') ? wellFormed : undefined)
}
