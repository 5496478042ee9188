/*
 * Takes the app's connect button through its states on top of a simulated phone shell: permission,
 * dialling, connected, cancelled, another service, a refused configuration and dead servers.
 * openPhone stores a login and the kind of engine before the page starts and returns once a
 * service has been read. From there a journey taps the globe, agrees through allow and waits in
 * connected for the status text. What the page asked of the shell is read back from
 * shellSim.calls, while server answers are slowed through /_control or rewritten by page.route.
 */
import type { Page } from '@playwright/test'
import type { ShellSim } from '../shell/shell'
import { expect, test } from './helpers/journey'
import { buyPlan, signUp } from './helpers/people'
import type { OwnServer } from './helpers/server'

declare const shellSim: ShellSim

// A worker would hide the answers that a journey changes.
test.use({ serviceWorkers: 'block' })

async function saraSignsIn(page: Page): Promise<string> {
  const answer = await page.request.post('/api/login', { data: { username: 'sara', password: 'vesk-demo' } })
  return ((await answer.json()) as { token: string }).token
}

/** Sara opens the app on her phone, or whose login it is. */
async function openPhone(page: Page, server: OwnServer, engine: 1 | 2 = 2, login?: string): Promise<void> {
  // A login that is handed in spares the sign-in, so a journey can open the phone as a customer it
  // has just made.
  const token = login ?? (await saraSignsIn(page))
  await page.addInitScript(
    ([known, kind]) => {
      // The script runs again on a reload. Without this return it would overwrite the simulated
      // tunnel's stored state, and a journey that reloads while connected relies on that state.
      if (localStorage.getItem('vesk_tok')) return
      localStorage.setItem('vesk_tok', known)
      localStorage.setItem('contacts_synced', '1')
      localStorage.setItem('shell-sim', '{"notifications":"granted"}')
      localStorage.setItem('shell-sim-tunnel', JSON.stringify({ engine: kind }))
    },
    [token, engine] as const,
  )
  // The wait begins before the navigation, or a quick answer could pass unseen. Once it is over,
  // the page has had the service's data.
  const measured = page.waitForResponse(/\/api\/services\/\d+$/)
  await page.goto(`http://shell.localhost:${server.port}`)
  await measured
}

const globe = (page: Page) => page.locator('.globe')
const status = (page: Page) => page.locator('.power-status')
const allow = (page: Page) =>
  page.getByRole('dialog', { name: 'درخواستِ اتصال' }).getByRole('button', { name: 'تأیید' }).click()
/** Measuring and dialling take their time. */
const connected = (page: Page) => expect(status(page)).toHaveText('وصل هستی')
/**
 * The name travels as an argument because the filter runs in the page, where shellSim lives.
 */
const called = (page: Page, name: string) =>
  page.evaluate(member => shellSim.calls.filter(call => call.name === member).length, name)

test('one tap connects; the tunnel outlives the page, its engine reads the service by itself, another tap ends it @plain', async ({
  page,
  server,
}) => {
  await openPhone(page, server)
  await page.getByRole('button', { name: 'اتصال', exact: true }).click()
  await expect(status(page)).toHaveText('منتظرِ اجازهٔ VPN…')
  // While permission is pending the same button already offers to cancel.
  await expect(globe(page)).toHaveAccessibleName('لغوِ اتصال')
  await allow(page)
  await connected(page)
  await expect(page.locator('.power-second')).toContainText('آلمان')
  // The record reaches the server in its own time, so it is polled. All records are searched as
  // one text, and one with this state is enough.
  await expect
    .poll(async () => JSON.stringify(await (await page.request.get('/_control/records')).json()))
    .toContain('"vpn":"connected"')
  expect(await page.evaluate(() => shellSim.recheck())).toBe(8)

  // No tap follows the reload: the new page has to learn from the shell that the tunnel is still
  // up.
  await page.reload()
  await connected(page)
  await page.getByRole('button', { name: 'قطعِ اتصال' }).click()
  await expect(status(page)).toHaveText('وصل شو')
})

test('a changed mind while the service is read: idle at once, and no start later', async ({ page, server }) => {
  await openPhone(page, server)
  // Set after openPhone, so the first reading isn't slowed and the delay meets the one that the
  // tap starts.
  await page.request.post('/_control/mishaps', { data: { path: '/api/services/', kind: 'delay', ms: 2500 } })
  const read = page.waitForResponse(/\/api\/services\/\d+$/)
  await globe(page).click()
  await expect(status(page)).toHaveText('در حال اتصال…')
  await globe(page).click()
  // Read once, without the retries of toHaveText, which would let a late change pass as an
  // immediate one.
  expect(await status(page).textContent()).toBe('وصل شو')
  // The slow answer has to be in completely before the pause. Otherwise the count of starts would
  // be taken before the cancelled attempt had its chance to go on.
  await (await read).finished()
  await page.waitForTimeout(500)
  expect([await status(page).textContent(), await called(page, 'vpnStart2')]).toEqual(['وصل شو', 0])
  await page.request.delete('/_control/mishaps')
})

test('another service: the old tunnel still goes down while the new one is dialled, and nobody sees it', async ({
  page,
  server,
}) => {
  await openPhone(page, server)
  await globe(page).click()
  await allow(page)
  await connected(page)
  await page.evaluate(() => {
    const power = document.querySelector<HTMLElement>('.power')!
    const seen: string[] = []
    // Setting the attribute to the value it already has also calls the observer, so repeats in a
    // row are dropped: idle, idle, connecting is kept as idle, connecting.
    new MutationObserver(() => {
      if (seen.at(-1) !== power.dataset.state) seen.push(power.dataset.state!)
    }).observe(power, { attributeFilter: ['data-state'] })
    // The list hangs on window so that a later evaluate can read it; a reload would lose it.
    Object.assign(window, { seen })
  })
  await page.locator('.service-pill').click()
  await page.getByRole('dialog', { name: 'سرویس‌های من' }).getByRole('button', { name: 'انتخاب' }).first().click()
  await globe(page).click()
  await connected(page)
  // The whole sequence is compared. If the old tunnel's end showed through, a second idle would
  // stand between connecting and connected.
  expect(await page.evaluate(() => (window as unknown as { seen: string[] }).seen)).toEqual([
    'idle',
    'connecting',
    'connected',
  ])
})

test('the volume is used up while connected: another plan is bought, stands there by its name, and one tap connects with it', async ({
  page,
  server,
  context,
}) => {
  // The sign-up goes through the context that page belongs to, so buyPlan acts for the same
  // customer whose token opens the phone.
  const { token } = await signUp(context, 300_000)
  const first = await buyPlan(page)
  await openPhone(page, server, 2, token)
  await globe(page).click()
  await allow(page)
  await connected(page)
  // The volume runs out on the server while the tunnel is up; the page learns of it through the
  // reload.
  await page.request.post('/_control/services', { data: { id: first.id, used_percent: 100 } })
  await page.reload()
  await expect(page.locator('.quota .main')).toContainText('تمدید')

  const second = await buyPlan(page)
  await page.reload()
  await expect(page.locator('.quota')).toContainText(second.note)
  await expect(page.locator('.home-switch')).not.toContainText('تمدید')
  // The button offers to connect, not to disconnect, although the first plan was connected before.
  await expect(globe(page)).toHaveAccessibleName('اتصال')
  await globe(page).click()
  await expect(page.locator('.service-pill')).toContainText(second.note)
  await connected(page)
})

test('the older engine: the page measures; what the core refuses is told, with what support needs', async ({
  page,
  server,
  context,
}) => {
  // Reading the clipboard back needs this permission, and it is given for the shell's origin,
  // where the page runs.
  await context.grantPermissions(['clipboard-read', 'clipboard-write'], {
    origin: `http://shell.localhost:${server.port}`,
  })
  await openPhone(page, server, 1)
  await page.evaluate(() => shellSim.refuseConfig('unknown cipher'))
  await globe(page).click()
  const failed = page.getByRole('dialog', { name: 'اتصال برقرار نشد' })
  await expect(failed).toContainText('کانفیگ پذیرفته نشد: unknown cipher')
  await failed.getByRole('button', { name: 'کپی برای پشتیبانی' }).click()
  await expect(page.getByText('کپی شد — برای پشتیبانی بفرست')).toBeVisible()
  // The copied text must be valid JSON. toMatchObject lets further fields stand beside these
  // three.
  expect(JSON.parse(await page.evaluate(() => navigator.clipboard.readText()))).toMatchObject({
    msg: 'کانفیگ پذیرفته نشد: unknown cipher',
    core: true,
    sdk: 34,
  })
  await page.keyboard.press('Escape')

  // Called without a reason, it lets configurations pass again, so the second attempt can succeed.
  await page.evaluate(() => shellSim.refuseConfig())
  await globe(page).click()
  await allow(page)
  await connected(page)
  // The counts cover both taps. One start for two attempts means that the refused configuration
  // didn't get as far as vpnStart.
  expect([await called(page, 'vpnPing'), await called(page, 'vpnStart')]).toEqual([2, 1])
})

test('the older engine: neither a server that is dead nor a link that the core does not know takes the others away', async ({
  page,
  server,
}) => {
  // In place before openPhone, whose page load already reads the service. The real answer is
  // fetched and keeps its other fields; one link with an old cipher is put in front, so the
  // unusable one comes first.
  await page.route(/\/api\/services\/\d+$/, async route => {
    const answer = await route.fetch()
    const { live, ...rest } = (await answer.json()) as { live: { links: string[] } }
    await route.fulfill({
      response: answer,
      json: { ...rest, live: { ...live, links: ['ss://rc4-md5:old@192.0.2.99:8388', ...live.links] } },
    })
  })
  await openPhone(page, server, 1)
  await page.evaluate(() => shellSim.killServers('192.0.2.10'))
  await globe(page).click()
  await allow(page)
  await connected(page)
  const config = await page.evaluate(() => String(shellSim.calls.find(({ name }) => name === 'vpnStart')!.values[0]))
  expect(config).toContain('"192.0.2.20"')
  // The quotes in the pattern make it match whole addresses. Neither the killed server nor the
  // added link may be in the configuration, while the remaining server has to be.
  expect(config).not.toMatch(/"192\.0\.2\.(10|99)"/)
})
