import { serve } from '@hono/node-server'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { finishDeletions } from './access/books'
import { createApp } from './app'
import { isReadOnly, openDatabase } from './core/database'
import { moveLongWorkTo } from './core/longWork'
import { ForeignData } from './core/versions'
import { createSample, needsOtherPassword, ownerPhone } from './sample/sample'
import { settings } from './core/settings'
import { answerInOtherThread } from './longRequests'

// All files and folders that the server makes are readable only for its own user.
process.umask(0o077)

try {
  openDatabase(settings.dataFolder)
} catch (error) {
  if (!(error instanceof ForeignData) && !isReadOnly(error)) throw error
  console.error(
    error instanceof ForeignData
      ? `The data in "${settings.dataFolder}" comes from another version of Stockbook, which this one cannot read.\n` +
          'It stays as it is. Start with another folder, as in: DATA_FOLDER=data2 npm start'
      : `Stockbook may not write to "${settings.dataFolder}". Allow it, or start with another folder, as in: ` +
          'DATA_FOLDER=data2 npm start',
  )
  process.exit(1)
}
if (needsOtherPassword()) {
  console.error('SAMPLE_PASSWORD needs 6 to 16 characters, as in: SAMPLE_PASSWORD=secret123 npm start')
  process.exit(1)
}
finishDeletions()

const app = createApp(fileURLToPath(new URL('../app', import.meta.url)))
const { port, host: hostname } = settings
const server = serve({
  fetch: async (...request) => {
    await prepared
    return app.fetch(...request)
  },
  port,
  hostname,
  // Some searches name all partners that match: up to 9,000 in the address.
  serverOptions: { maxHeaderSize: 64 * 1024 },
})
server.on('error', (error: NodeJS.ErrnoException) => {
  const isPortTaken = error.code === 'EADDRINUSE'
  console.error(isPortTaken ? `Port ${port} is taken. Another one is set with PORT, as in: PORT=8081 npm start` : error)
  process.exit(1)
})

/** The sample business is made only when the server can run: its password is printed once. Requests wait for it. */
const prepared = once(server, 'listening').then(createSample)
const samplePassword = await prepared
moveLongWorkTo(answerInOtherThread)
const howToSignIn = samplePassword
  ? `Sign in with ${ownerPhone} and the password ${samplePassword}`
  : 'Sign in as before. The code for a forgotten password is printed here.'
// Under `npm run dev`, the parent process serves the application and prints its address.
if (process.send) process.send(howToSignIn)
else console.log(`Stockbook runs at http://localhost:${(server.address() as AddressInfo).port}\n${howToSignIn}`)
