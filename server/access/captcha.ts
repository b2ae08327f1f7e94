import { randomInt } from 'node:crypto'

/** A few letters in a picture, tied to the key with which the page asked for it. */

const letters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const drawn = new Map<string, string>()
const mostKept = 1000

export function drawCaptcha(key: string): string {
  const text = Array.from({ length: 4 }, () => letters[randomInt(letters.length)]).join('')
  drawn.set(key, text)
  if (drawn.size > mostKept) drawn.delete(drawn.keys().next().value!)
  const marks = [...text].map(
    (letter, place) =>
      `<text x="${14 + place * 24}" y="${26 + randomInt(8)}" transform="rotate(${randomInt(30) - 15} ${14 + place * 24} 24)">${letter}</text>`,
  )
  const lines = Array.from(
    { length: 4 },
    () => `M${randomInt(110)} ${randomInt(40)}L${randomInt(110)} ${randomInt(40)}`,
  )
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="110" height="40" font-family="monospace" font-size="24" font-weight="bold" fill="#0077e6"><rect width="110" height="40" fill="#e6f4ff"/>${marks.join('')}<path d="${lines.join('')}" stroke="#5b9" fill="none"/></svg>`
  return `data:image/svg+xml;base64,${Buffer.from(picture).toString('base64')}`
}

export function isCaptcha(key: string, answer: string): boolean {
  const right = drawn.get(key)
  return Boolean(right) && right === answer.trim().toUpperCase()
}
