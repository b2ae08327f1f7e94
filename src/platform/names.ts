/** A name that nobody else gives: by it the server knows what a phone has sent before. */
export const randomName = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('')
