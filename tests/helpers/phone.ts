import { chromium, type Browser, type Page } from '@playwright/test'
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { CHROMIUM } from './chromium'
import { installApp } from './worker'

/** A browser that can be killed outright, as phones do it: only what was really written outlives that. */
export class Phone {
  private process?: ChildProcess
  private browser?: Browser

  private constructor(
    private readonly folder: string,
    private readonly address: string,
    private readonly username: string,
  ) {}

  static async of(username: string, address: string): Promise<Phone> {
    return new Phone(await mkdtemp(join(tmpdir(), 'phone-')), address, username)
  }

  /** The app as it comes up. The browser writes cookies late, so its owner is signed in again. */
  async start(): Promise<Page> {
    const started = (this.process = spawn(CHROMIUM!, [
      '--headless=new',
      '--no-sandbox',
      '--no-first-run',
      '--remote-debugging-port=0',
      '--window-size=390,844',
      `--user-data-dir=${this.folder}`,
      'about:blank',
    ]))
    // A test that runs out of time doesn't come to its end.
    process.once('exit', () => started.kill('SIGKILL'))
    let said = ''
    while (!/ws:\S+/.test(said)) said += String(((await once(started.stderr!, 'data')) as [Buffer])[0])
    const browser = (this.browser = await chromium.connectOverCDP(/ws:\S+/.exec(said)![0]))
    const context = browser.contexts()[0]!
    await context.grantPermissions(['notifications'], { origin: this.address })
    await context.request.post(`${this.address}/api/login`, {
      data: { username: this.username, password: 'vesk-demo' },
    })
    const page = context.pages()[0]!
    await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
    await installApp(page, this.address)
    await page.locator('.home').waitFor({ state: 'attached' })
    return page
  }

  async kill(): Promise<void> {
    const running = this.process
    if (!running || running.exitCode !== null || running.signalCode) return
    // A journey that ends before its browser is known to be gone fails over its recording.
    const noticed =
      this.browser?.isConnected() &&
      new Promise(resolve => {
        this.browser!.once('disconnected', resolve)
      })
    running.kill('SIGKILL')
    await Promise.all([once(running, 'exit'), noticed])
  }

  async end(): Promise<void> {
    await this.kill()
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  }
}
