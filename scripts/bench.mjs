import { alias } from './alias.mjs'
import { build, install } from './steps.mjs'

/** Prints how fast the application and its server are, each figure with its limit. The rows stand in e2e/bench. */

install()
build()

const width = 72
const reporter = {
  onTestCaseResult(row) {
    const { figure, limit, unit, compared } = row.meta()
    const mark = row.ok() ? (figure > limit ? '!' : ' ') : '✗'
    const shown = figure === undefined ? 'not measured' : `${figure.toFixed(1)} ${unit}  (limit ${limit} ${unit})`
    const note = compared ? `, ${compared}` : ''
    console.log(`${mark} ${row.name.padEnd(width, ' .')} ${shown}${note}`)
    row.result().errors?.forEach(({ message }) => console.log(`    ${message}`))
  },
}

const { startVitest } = await import('vitest/node')
const vitest = await startVitest(
  'test',
  [],
  {
    config: false,
    include: ['e2e/bench/*.bench.ts'],
    // Whatever runs beside a measurement slows it.
    fileParallelism: false,
    testTimeout: 120_000,
    reporters: [reporter],
  },
  { resolve: { alias } },
)
await vitest.close()
