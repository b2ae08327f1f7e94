/** A random unique key. With it the server recognises a request that the phone sends a second time. */
export const randomKey = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('')
