import type { BillLine } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import { computed, type Ref } from 'vue'

const perChunk = 20

export const inChunks = <Line>(lines: Line[]): Line[][] =>
  Array.from({ length: Math.ceil(lines.length / perChunk) }, (_, place) =>
    lines.slice(place * perChunk, (place + 1) * perChunk),
  )

/** What the lines come to. A changed line has its own chunk summed again, however long the bill is. */
export function useTotal(lines: Readonly<Ref<BillLine[]>>) {
  const sumOf = (chunk: BillLine[]) => computed(() => accAddMoreParam(chunk.map(({ allPrice }) => allPrice)))
  const sums = computed(() => inChunks(lines.value).map(sumOf))
  return computed(() => accAddMoreParam(sums.value.map(({ value }) => value)))
}
