import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { endWithNpm, install } from './steps.mjs'

/** Runs the application with Vite's development server, and our server, which is rebuilt after every change. */

endWithNpm()
install()
const { build, createServer } = await import('vite')

let server
process.on('exit', () => server?.kill())
process.on('SIGINT', () => process.exit())

let announced = false
function announce(howToSignIn) {
  const address = application.resolvedUrls.local[0]
  console.log(announced ? 'The server has restarted with your change.' : `Open ${address}\n${howToSignIn}`)
  announced = true
}

async function startServer() {
  if (server?.kill()) await once(server, 'exit')
  server = fork('dist/server/main.js').on('message', announce)
  // If the server has run before, the last change has broken it, and the next one may repair it.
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

let timer
let builds = Promise.resolve()
/** Rebuilds the server once for several files that change together, and only after a build in progress. */
function restart() {
  clearTimeout(timer)
  timer = setTimeout(() => (builds = builds.then(rebuild)), 100)
}

const rebuildOnChange = {
  name: 'rebuild server',
  configureServer({ watcher, config }) {
    const folders = ['server', 'rules'].map((name) => `${config.root}/${name}/`)
    watcher.on('all', (_, file) => folders.some((folder) => file.startsWith(folder)) && restart())
  },
}
// The server reports an error if this folder is missing, although here Vite serves the application.
mkdirSync('dist/app', { recursive: true })
const application = await createServer({
  logLevel: 'warn',
  server: { host: process.env.HOST },
  plugins: [rebuildOnChange],
})
await application.listen()
restart()
