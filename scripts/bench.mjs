import { alias } from './alias.mjs'
import { build, install } from './steps.mjs'

/**
 * Measures how fast the application and its server are, and prints each median with its limit. Exits with an error if
 * a measurement fails, but not if it exceeds its limit. The measurements are in e2e/bench; an argument selects files
 * whose names contain it.
 */

install()
build()

const width = 72
const reporter = {
  onTestCaseResult(row) {
    const { figure, limit, unit, note } = row.meta()
    const measured = row.ok() && figure !== undefined
    if (!measured) process.exitCode = 1
    const mark = measured ? (figure > limit ? '!' : ' ') : '✗'
    const shown = figure === undefined ? 'not measured' : `${figure.toFixed(1)} ${unit}  (limit ${limit} ${unit})`
    console.log(`${mark} ${row.name.padEnd(width, ' .')} ${shown}${note ? `, ${note}` : ''}`)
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
    // Measurements that run at the same time would slow each other.
    fileParallelism: false,
    testTimeout: 120_000,
    reporters: [reporter],
  },
  { resolve: { alias } },
)
await vitest.close()
