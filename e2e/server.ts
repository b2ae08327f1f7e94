import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const program = fileURLToPath(new URL('../dist/server/main.js', import.meta.url))

/** Ends the server when its input is closed, which also happens when the tests are aborted. */
const endWithTests = 'data:text/javascript,process.stdin.on("close", () => process.exit()).resume()'

export const samplePassword = 'sample123'

/** Copies the sample business that `sample.ts` has created. Without one, the server creates its own. */
const copySample = (folder: string) =>
  process.env.WRITTEN_SAMPLE && cp(process.env.WRITTEN_SAMPLE, folder, { recursive: true })

/** The built server, with its own data folder. After a stop it can be started again at the same address. */
export class Server {
  address = ''
  private process?: ChildProcess

  private constructor(readonly dataFolder: string) {}

  /** Starts a server with the data that `fill` writes into its folder, by default the sample business. */
  static async create(fill: (folder: string) => unknown = copySample): Promise<Server> {
    const server = new Server(await mkdtemp(join(tmpdir(), 'stockbook-')))
    await fill(server.dataFolder)
    await server.start()
    return server
  }

  async start(): Promise<void> {
    const env = {
      ...process.env,
      PORT: new URL(this.address || 'http://localhost:0').port,
      DATA_FOLDER: this.dataFolder,
      SAMPLE_PASSWORD: samplePassword,
      // As on most rented machines. The days of the business must not depend on it.
      TZ: 'UTC',
    }
    this.process = spawn(process.execPath, ['--import', endWithTests, program], {
      env,
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    this.address = await new Promise((resolve, reject) => {
      let output = ''
      this.process!.stdout!.on('data', (text) => {
        output += text
        const address = /http:\S+/.exec(output)
        if (address) resolve(address[0])
      })
      this.process!.on('exit', () => reject(new Error('The server has ended before it could answer. Is it built?')))
    })
  }

  async stop(signal?: NodeJS.Signals): Promise<void> {
    if (this.process?.exitCode === null && this.process.kill(signal)) await once(this.process, 'exit')
  }

  async remove(): Promise<void> {
    await this.stop()
    await rm(this.dataFolder, { recursive: true })
  }
}
