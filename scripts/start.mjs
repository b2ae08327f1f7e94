import { build, install } from './steps.mjs'

// npm puts a shell before this program that passes no signal on; when it has ended, nobody wants the server any more.
const shell = process.ppid
if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === shell || process.exit(), 500).unref()

install()
build()
await import('../dist/server/main.js')
