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

serve({ fetch: createApp(application).fetch, port: settings.port, hostname: settings.host }, ({ port }) =>
  console.log(`Stockbook runs at http://localhost:${port}\n${howToSignIn}`),
)
