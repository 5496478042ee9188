// A server of one's own: its port, its data, and the ways in which it can fail.
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pause } from '../../src/core/pure/pause'

const listen = async (port: number): Promise<Server> => {
  const server = createServer()
  server.listen(port)
  await once(server, 'listening')
  return server
}
const close = (server: Server): Promise<void> =>
  new Promise(resolve => {
    server.close(() => resolve())
  })

/** By itself, or by a signal; its "exit" doesn't come a second time. */
const hasEnded = ({ exitCode, signalCode }: ChildProcess): boolean => exitCode !== null || signalCode !== null

export class OwnServer {
  private process?: ChildProcess
  private mute?: { server: Server; sockets: Set<Socket> }

  private constructor(
    readonly port: number,
    private readonly data: string,
    private readonly out: string,
    private readonly plain: boolean,
  ) {}

  static async start(out: string, plain = false): Promise<OwnServer> {
    const probe = await listen(0)
    const { port } = probe.address() as AddressInfo
    await close(probe)
    const own = new OwnServer(port, await mkdtemp(join(tmpdir(), 'vesk-')), out, plain)
    await own.up()
    // The card about installing isn't what most journeys are about.
    await fetch(`${own.address}/_control/settings`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ install_prompt: false }),
    })
    return own
  }

  get address(): string {
    return `http://localhost:${this.port}`
  }

  /** Answers again, with all it knew before. */
  async up(): Promise<void> {
    await this.speak()
    if (this.process) return
    const started = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
      env: {
        ...process.env,
        ...(this.plain && { PLAIN: '1' }),
        PORT: String(this.port),
        DATA: this.data,
        OUT: this.out,
        TRIAL: '1',
      },
      stdio: ['ignore', 'ignore', 'inherit'],
    })
    this.process = started
    for (let tries = 0; tries < 600; tries++) {
      if (hasEnded(started)) break
      if (
        await fetch(`${this.address}/api/config`).then(
          answer => answer.ok,
          () => false,
        )
      )
        return
      await pause(50)
    }
    throw new Error('The server does not start')
  }

  /** Refuses every connection, as a phone without a network sees it. */
  async down(how: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    await this.speak()
    const stopped = this.process
    this.process = undefined
    if (!stopped || hasEnded(stopped)) return
    stopped.kill(how)
    await once(stopped, 'exit')
  }

  /** For a while nothing comes through, and no connection ends. */
  async frozen(ms: number): Promise<void> {
    this.process?.kill('SIGSTOP')
    await pause(ms)
    this.process?.kill('SIGCONT')
  }

  /** Takes every request and never answers, as in a shutdown. */
  async silent(): Promise<void> {
    await this.down()
    const sockets = new Set<Socket>()
    const server = await listen(this.port)
    server.on('connection', socket => {
      sockets.add(
        socket.on('error', () => {
          /* the browser gave up */
        }),
      )
    })
    this.mute = { server, sockets }
  }

  private async speak(): Promise<void> {
    if (!this.mute) return
    for (const socket of this.mute.sockets) socket.destroy()
    await close(this.mute.server)
    this.mute = undefined
  }

  async end(): Promise<void> {
    await this.down()
    await rm(this.data, { recursive: true, force: true })
  }
}
