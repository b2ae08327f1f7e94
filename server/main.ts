import { serve } from '@hono/node-server'
import { fileURLToPath } from 'node:url'
import { createApp } from './app'
import { openDatabase } from './database'
import { createSample, ownerPhone } from './sample'
import { settings } from './settings'

openDatabase(settings.dataFolder)
const samplePassword = await createSample()

const application = fileURLToPath(new URL('../app', import.meta.url))
const howToSignIn = samplePassword
  ? `Sign in with ${ownerPhone} and the password ${samplePassword}`
  : 'Sign in as before. The code for a forgotten password is printed here.'

const { port, host: hostname } = settings
const server = serve({ fetch: createApp(application).fetch, port, hostname }, ({ port }) =>
  console.log(`Stockbook runs at http://localhost:${port}\n${howToSignIn}`),
)
server.on('error', (error: NodeJS.ErrnoException) => {
  const taken = error.code === 'EADDRINUSE'
  console.error(taken ? `Port ${port} is taken. Another one is set with PORT, as in: PORT=8081 npm start` : error)
  process.exit(1)
})
