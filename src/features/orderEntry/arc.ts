/** The animated arc that is shown while an order is recognised. Angles in degrees, clockwise from the right. */
interface Arc {
  head: number
  tail: number
}

export const firstArc: Arc = { head: -60, tail: -90 }

/** The next frame: at first the head moves faster, then the tail catches up. */
export function nextArc({ head, tail }: Arc): Arc {
  if (head <= 90) [head, tail] = [head + 5, tail + 2]
  else if (head < 230) [head, tail] = [head + 10, tail + 5]
  if (head >= 160 && head < 300) [head, tail] = [head + 2, tail + 7]
  return head >= 290 && tail >= 270 ? firstArc : { head, tail }
}
