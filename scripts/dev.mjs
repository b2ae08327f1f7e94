import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { endWithNpm, install } from './steps.mjs'

/** Runs the phone's side from its sources, and beside it a server that is built anew after every change. */

endWithNpm()
install()
const { build, createServer } = await import('vite')

let server
process.on('exit', () => server?.kill())
process.on('SIGINT', () => process.exit())

let announced = false
function announce(howToSignIn) {
  console.log(announced ? 'The server follows your change.' : `Open ${phone.resolvedUrls.local[0]}\n${howToSignIn}`)
  announced = true
}

async function startServer() {
  if (server?.kill()) await once(server, 'exit')
  server = fork('dist/server/main.js').on('message', announce)
  // One that has run before waits for the next change, which may mend it.
  server.on('exit', (code) => announced || process.exit(code))
}

async function rebuild() {
  try {
    await build({ configFile: 'vite.server.config.ts', logLevel: 'warn' })
    await startServer()
  } catch (error) {
    console.error(error.message)
  }
}

let waiting = 0
let working = Promise.resolve()
/** Several files often change at once, and further ones while the server is being built. */
function restart() {
  clearTimeout(waiting)
  waiting = setTimeout(() => (working = working.then(rebuild)), 100)
}

const followChanges = {
  name: 'server',
  configureServer({ watcher, config }) {
    const folders = ['server', 'rules'].map((name) => `${config.root}/${name}/`)
    watcher.on('all', (_, file) => folders.some((folder) => file.startsWith(folder)) && restart())
  },
}
// The server complains where it finds no built application, though nobody asks it for one here.
mkdirSync('dist/app', { recursive: true })
const phone = await createServer({
  logLevel: 'warn',
  server: { host: process.env.HOST },
  plugins: [followChanges],
})
await phone.listen()
restart()
