import { Server } from './server'

/** Creates the sample business once, because this takes seconds. Each server of the tests gets a copy. */
export async function setup() {
  const server = await Server.create()
  await server.stop()
  process.env.WRITTEN_SAMPLE = server.dataFolder
  return () => server.remove()
}
