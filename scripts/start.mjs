/*
 * Runs the server in this same process, from an up-to-date build.
 */
import { build, endWithNpm, install } from './steps.mjs'

endWithNpm()
install()
build()
await import('../dist/server/main.js')
