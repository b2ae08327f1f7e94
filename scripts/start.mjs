import { build, install } from './steps.mjs'

install()
build()
await import('../dist/server/main.js')
