import { randomInt } from 'node:crypto'

/** SVG paths of the digits 0 to 9, 12 wide and 20 high, so that the server needs no font. */
const strokes = [
  'M6 0C-2 0-2 20 6 20S14 0 6 0',
  'M2 4L7 0V20',
  'M1 5C1-2 13-2 11 7L0 20H12',
  'M1 2C12-4 15 9 5 9C16 9 13 25 0 18',
  'M9 20V0L0 14H13',
  'M11 0H2L1 9C16 3 15 26 0 18',
  'M10 1C-2-3-3 20 6 20S14 4 1 11',
  'M0 0H12L4 20',
  'M6 9C-1 7 0 0 6 0S13 7 6 9S-1 20 6 20S13 11 6 9',
  'M2 19C14 23 15 0 6 0S-2 16 11 9',
]

const randomNear = (middle: number, spread: number) => middle - spread + randomInt(2 * spread + 1)

/** Draws the digits, distorted, and returns a bitmap as a data URL. In an SVG, programs could read the digits. */
export async function drawDigits(digits: string): Promise<string> {
  const digitPaths = [...digits].map((digit, place) => {
    const placed = `translate(${randomNear(13 + place * 24, 3)} ${randomNear(10, 4)}) rotate(${randomNear(0, 18)} 6 10)`
    return `<path d="${strokes[Number(digit)]}" transform="${placed} skewX(${randomNear(0, 10)})" stroke-width="2.4"/>`
  })
  const line = () =>
    `<path d="M0 ${randomNear(20, 18)}Q55 ${randomNear(20, 30)} 110 ${randomNear(20, 18)}" stroke-width="0.8"/>`
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="220" height="80" viewBox="0 0 110 40">
    <rect width="110" height="40" fill="#e6f4ff"/>
    <g fill="none" stroke="#0068c9" stroke-linecap="round" stroke-linejoin="round">${digitPaths.join('')}${line()}${line()}</g>
  </svg>`
  const { default: sharp } = await import('sharp')
  return `data:image/png;base64,${(await sharp(Buffer.from(drawing)).png().toBuffer()).toString('base64')}`
}
