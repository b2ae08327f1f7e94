import { inChunks } from '@/components/paging'
import { accAddMoreParam } from '@rules/exact'
import { computed } from 'vue'

const perChunk = 20

/** Sums lines in chunks, so that a changed line of a long bill only recomputes its own chunk. */
export function useSum<Line>(lines: () => Line[], amountOf: (line: Line) => number) {
  const sumOf = (chunk: Line[]) => computed(() => accAddMoreParam(chunk.map(amountOf)))
  const sums = computed(() => inChunks(lines(), perChunk).map(sumOf))
  return computed(() => accAddMoreParam(sums.value.map(({ value }) => value)))
}
