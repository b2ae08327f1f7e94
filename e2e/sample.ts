import { Server } from './server'

/** Writing the sample business takes seconds: it is written once, and each server of the tests gets a copy. */
export async function setup() {
  const server = await Server.create()
  await server.stop()
  process.env.WRITTEN_SAMPLE = server.dataFolder
  return () => server.remove()
}
