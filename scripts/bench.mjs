import { alias } from './alias.mjs'
import { build, install } from './steps.mjs'

/**
 * Prints how fast the application and its server are, each median with its limit, and ends with an error when a row
 * could not be measured. The rows stand in e2e/bench; a word after the command chooses among their files.
 */

install()
build()

const width = 72
const reporter = {
  onTestCaseResult(row) {
    const { figure, limit, unit, compared } = row.meta()
    const measured = row.ok() && figure !== undefined
    if (!measured) process.exitCode = 1
    const mark = measured ? (figure > limit ? '!' : ' ') : '✗'
    const shown = figure === undefined ? 'not measured' : `${figure.toFixed(1)} ${unit}  (limit ${limit} ${unit})`
    const note = compared ? `, ${compared}` : ''
    console.log(`${mark} ${row.name.padEnd(width, ' .')} ${shown}${note}`)
    row.result().errors?.forEach(({ message }) => console.log(`    ${message}`))
  },
  onTestRunEnd(files, errors) {
    const faults = [...files.flatMap((file) => file.errors()), ...errors]
    faults.forEach(({ message }) => console.log(`✗ ${message}`))
    if (faults.length) process.exitCode = 1
  },
}

const { startVitest } = await import('vitest/node')
const vitest = await startVitest(
  'test',
  process.argv.slice(2),
  {
    config: false,
    include: ['e2e/bench/*.bench.ts'],
    globalSetup: './e2e/sample.ts',
    // Whatever runs beside a measurement slows it.
    fileParallelism: false,
    testTimeout: 120_000,
    reporters: [reporter],
  },
  { resolve: { alias } },
)
await vitest.close()
