/** Of several requests for one place on the screen only the newest may answer; the others give nothing. */
export function latestOnly() {
  let newest = 0
  return async <T>(request: Promise<T>): Promise<T | undefined> => {
    const mine = ++newest
    const answer = await request
    return mine === newest ? answer : undefined
  }
}
