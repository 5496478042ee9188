// What every journey stands on: `test` with a server of its own, which is up again whenever a journey begins.
import { test as base } from '@playwright/test'
import { OwnServer } from './server'

export { expect } from '@playwright/test'

export const test = base.extend<{ serverUp: void }, { server: OwnServer }>({
  // eslint-disable-next-line no-empty-pattern -- the runner reads from the pattern what a fixture needs
  server: [async ({}, use) => {
    const server = await OwnServer.start(process.env.OUT!)
    await use(server)
    await server.end()
  }, { scope: 'worker' }],
  serverUp: [async ({ server, browser }, use) => {
    await server.up()
    await use()
    // People whom a journey brought in itself would stay, and slow down the next one.
    await Promise.all(browser.contexts().map(context => context.close()))
  }, { auto: true }],
  baseURL: async ({ server }, use) => { await use(server.address) },
})
