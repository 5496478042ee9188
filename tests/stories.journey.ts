/*
 * Plays stories in a touch browser of phone size: their order and seen marks, pausing, dragging, a
 * list opened offline, and content made to do harm. Tests begin with `sara()`, which logs in,
 * opens the app and goes to the chat list. Plain taps go through Playwright, while holds and drags
 * go through `finger()`, which sends raw touch events and can leave the finger down between two
 * calls. `who()` and `bar()` read the viewer: whose story is in front, and how far its animations
 * have run, which shows whether it stands still.
 */
import type { Browser, Page } from '@playwright/test'
import type { Story, StoryGroup } from '../src/stories/types'
import { expect, test } from './helpers/journey'
import { installApp } from './helpers/worker'
import type { OwnServer } from './helpers/server'

/** Sara of the demo world, at her chat list with today's stories above it. */
async function sara(browser: Browser, server: OwnServer, before?: (page: Page) => Promise<void>): Promise<Page> {
  const context = await browser.newContext({
    baseURL: server.address,
    permissions: ['notifications'],
    hasTouch: true,
    isMobile: true,
    viewport: { width: 390, height: 844 },
  })
  // The context's requests share their cookies with its pages, so the page opened next is already
  // logged in.
  await context.request.post('/api/login', { data: { username: 'sara', password: 'vesk-demo' } })
  const page = await context.newPage()
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  // Must come before `goto`, so that routes and listeners set here catch the first requests too.
  await before?.(page)
  await page.goto('/')
  await page.locator('#nav').getByRole('button', { name: 'گفتگوها' }).click()
  await expect(page.locator('#myStory')).toBeVisible()
  return page
}

const circle = (page: Page, name: string) => page.locator('#storiesBar').getByRole('button', { name: `استوریِ ${name}` })
/**
 * During a drag two story pages are there at once; leaving out the inert one keeps the locator to
 * a single name.
 */
const who = (page: Page) => page.locator('.sv-page:not([inert]) .sv-who b')
/**
 * Gives the furthest time, in milliseconds, among the animations of the first story page. Idle
 * ones count as 0, and so does an empty list. It throws when no story is open.
 */
const bar = (page: Page): Promise<number> =>
  page.evaluate(() =>
    document
      .querySelector('.sv-page')!
      .getAnimations({ subtree: true })
      .reduce((most, one) => Math.max(most, one.playState === 'idle' ? 0 : Number(one.currentTime)), 0),
  )

/** On to Reza's film. His photo before it is passed over when another journey has seen it. */
async function toFilm(page: Page, timeout = 5000): Promise<void> {
  const film = page.locator('.sv-page video')
  await expect(who(page)).toHaveText('رضا کریمی', { timeout })
  // Waits until the turn from the person before is over, since `count()` below looks once and
  // doesn't wait.
  await expect(page.locator('.sv-page')).toHaveCount(1)
  // Taps only when no film is there yet. With the film already in front, a tap on this side would
  // go past it.
  if (!(await film.count())) await page.touchscreen.tap(300, 700)
  await expect(film).toHaveJSProperty('paused', false)
}

/** A finger; `path` in pixels of the window. It stays down unless the last step lifts it. */
async function finger(page: Page): Promise<(path: [number, number][], lifts?: boolean) => Promise<void>> {
  const cdp = await page.context().newCDPSession(page)
  return async (path, lifts = true) => {
    // The first point puts the finger down and the others move it. A call that goes on with a held
    // finger sends touchStart again, so its path should begin where the last one ended.
    for (const [index, [x, y]] of path.entries()) {
      await cdp.send('Input.dispatchTouchEvent', { type: index ? 'touchMove' : 'touchStart', touchPoints: [{ x, y }] })
      // About one frame, so that the moves arrive as a drag and not all at once.
      await page.waitForTimeout(16)
    }
    if (lifts) await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
}
/**
 * Thirteen points make twelve equal steps: from 300 to 240 that is 300, 295, 290 and so on down to
 * 240.
 */
const across = (from: number, to: number, y = 700): [number, number][] =>
  Array.from({ length: 13 }, (_, step) => [from + ((to - from) * step) / 12, y])

test("stories play one after the other, then the next person's; what was seen stays grey, and a held circle shows a look at it", async ({
  browser,
  server,
}) => {
  const page = await sara(browser, server)
  await expect(circle(page, 'مینا تهرانی')).toHaveClass(/unseen close/)
  await circle(page, 'مینا تهرانی').tap()
  const viewer = page.getByRole('dialog', { name: 'استوری', exact: true })
  await expect(viewer.getByText('نه برعکس')).toBeVisible()
  await page.touchscreen.tap(300, 700)
  await expect(viewer.getByText('چای یا قهوه؟')).toBeVisible()
  // By itself, once its time is over.
  await toFilm(page, 10_000)
  await viewer.getByRole('button', { name: 'توقف/پخش' }).tap()
  await expect(viewer.locator('video')).toHaveJSProperty('paused', true)
  // It stands still from story to story, and a film that is reached so shows its first picture.
  await page.touchscreen.tap(60, 700)
  await expect(viewer.locator('video')).toHaveCount(0)
  await page.touchscreen.tap(300, 700)
  await expect(viewer.locator('video')).toBeVisible()
  await expect(viewer.locator('video')).toHaveJSProperty('paused', true)
  // The browser's back closes the viewer and leaves the chat list in place.
  await page.goBack()
  await expect(viewer).toHaveCount(0)
  await expect(circle(page, 'مینا تهرانی')).not.toHaveClass(/unseen/)
  // The grey circle was first checked in the running page; after a reload it has to come from what
  // was kept.
  await page.reload()
  await page.locator('#nav').getByRole('button', { name: 'گفتگوها' }).click()
  await expect(circle(page, 'مینا تهرانی')).not.toHaveClass(/unseen/)

  const { x, y } = (await circle(page, 'رضا کریمی').boundingBox())!
  const touch = await finger(page)
  // The finger stays down, because the preview belongs to a held circle. The second call lifts it
  // at the same spot.
  await touch([[x + 30, y + 30]], false)
  const peek = page.getByRole('dialog', { name: 'پیش‌نمایشِ استوری' })
  await expect(peek).toBeVisible()
  await touch([[x + 30, y + 30]])
  await peek.getByRole('button', { name: 'بی‌صدا کردنِ استوری‌ها' }).tap()
  // Muting doesn't take the circle away but moves it to the end of the bar.
  await expect(page.locator('#storiesBar > :last-child')).toHaveAccessibleName('استوریِ رضا کریمی')
})

test('a film under which an answer was begun goes on at a tap, and plays when it is opened again', async ({
  browser,
  server,
}) => {
  const page = await sara(browser, server)
  const viewer = page.getByRole('dialog', { name: 'استوری', exact: true })
  const film = viewer.locator('video')
  const field = viewer.getByPlaceholder(/^پاسخ به/)
  const open = async (): Promise<void> => {
    await circle(page, 'رضا کریمی').tap()
    await toFilm(page)
  }
  await open()
  await field.fill('کجاست')
  // Leaving the field alone must not start the film again; that takes the tap below.
  await field.blur()
  await expect(film).toHaveJSProperty('paused', true)
  await viewer.getByRole('button', { name: 'توقف/پخش' }).tap()
  await expect(film).toHaveJSProperty('paused', false)
  await page.goBack()
  await expect(viewer).toHaveCount(0)
  await open()
})

test('a list that opened without a network gets its stories with the link', async ({ browser, server }) => {
  const page = await sara(browser, server)
  await installApp(page)
  await server.down()
  await page.reload()
  await page.locator('#nav').getByRole('button', { name: 'گفتگوها' }).click()
  await expect(page.locator('#myStory')).toBeVisible()
  // Checked once the list is drawn, so that the missing circle means missing stories and not an
  // unfinished page.
  await expect(circle(page, 'رضا کریمی')).toHaveCount(0)
  // No reload follows: the open page has to fetch the stories itself when the server is back.
  await server.up()
  await expect(circle(page, 'رضا کریمی')).toBeVisible()
})

test('under a thumb the story turns to other people and back, stands still while it is held, and goes when it is pulled down', async ({
  browser,
  server,
}) => {
  const page = await sara(browser, server)
  const touch = await finger(page)
  await circle(page, 'نیلوفر رضایی').tap()
  await expect(who(page)).toHaveText('نیلوفر رضایی')
  await expect.poll(() => bar(page)).toBeGreaterThan(0)

  // Sixty pixels to the left with the finger still down: the neighbour's page comes into view, but
  // nothing is decided yet.
  await touch(across(300, 240), false)
  await expect(page.locator('.sv-page')).toHaveCount(2)
  const stood = await bar(page)
  await page.waitForTimeout(300)
  // Exactly equal after 300 ms, so the story's clock stood still and didn't merely slow down.
  expect(await bar(page)).toBe(stood)
  // Goes back to 4 pixels from where the drag began and lets go there, so the same person stays.
  await touch(across(240, 296), true)
  await expect(page.locator('.sv-page')).toHaveCount(1)
  await expect(who(page)).toHaveText('نیلوفر رضایی')
  // The clock may have run on since the finger was lifted, but it must not have begun again from
  // zero.
  expect(await bar(page)).toBeGreaterThanOrEqual(stood)

  // 230 of the 390 pixels are enough to turn to the neighbour; the same way back returns.
  await touch(across(330, 100))
  await expect(who(page)).not.toHaveText('نیلوفر رضایی')
  await touch(across(100, 330))
  await expect(who(page)).toHaveText('نیلوفر رضایی')
  // Straight down from 500 to 740, which closes the viewer.
  await touch(Array.from({ length: 13 }, (_, step) => [200, 500 + step * 20]))
  await expect(page.locator('#storyViewer')).toHaveCount(0)
})

test('a story of somebody else runs nothing, fetches nothing foreign, and can always be left', async ({
  browser,
  server,
}) => {
  // Gathers foreign requests and opened dialogs alike, so one comparison at the end covers both.
  const foreign: string[] = []
  const page = await sara(browser, server, async page => {
    page.on('request', request => {
      if (request.url().includes('evil')) foreign.push(request.url())
    })
    page.on('dialog', dialog => {
      foreign.push(dialog.message())
      // With a listener in place Playwright no longer closes dialogs by itself, and an open one
      // would block the page.
      void dialog.dismiss()
    })
    // The last dot stands for any character, so this answers for both invented stories, 9001 and
    // 9002.
    await page.route(/stories.900.\/view/, route => route.fulfill({ json: {} }))
    await page.route('**/api/stories', async route => {
      // Takes the real answer and changes one group in it, so that there are other people left to
      // go on to.
      const answer = await route.fetch()
      const { story_groups } = (await answer.json()) as { story_groups: StoryGroup[] }
      const evil = '"><img src="https://evil.example/x.png" onerror=alert(1)>'
      const group = story_groups.find(({ user }) => user.display_name === 'مینا تهرانی')!
      Object.assign(group.user, { display_name: `مینا ${evil}`, avatar: 'https://evil.example/a.png' })
      const story = { viewed: false, created_at: group.stories[0]!.created_at, audience: 'all', caption: evil } as Story
      // The first story mixes a huge scale, an unknown element, a null and foreign addresses; the
      // second is a picture that can't be loaded.
      group.stories = [
        {
          ...story,
          id: 9001,
          type: 'text',
          file_path: '',
          bg_color: 'url(https://evil.example/b.png)',
          elements: [
            { t: 'emoji', e: '👾', x: 0.5, y: 0.5, s: 1e9 },
            { t: 'question', q: evil, c: 99, x: 0.5, y: 0.5, s: 500 },
            { t: 'hologram' } as never,
            null as never,
            { t: 'img', p: 'https://evil.example/c.png', x: 0.5, y: 0.5, w: 1, h: 1 },
            { t: 'link', url: 'javascript:alert(1)', label: 'evil', x: 0.5, y: 0.8 },
          ],
        },
        { ...story, id: 9002, type: 'image', file_path: 'https://evil.example/d.png' },
      ]
      await route.fulfill({ response: answer, json: { story_groups } })
    })
  })
  await circle(page, 'مینا').tap()
  const viewer = page.locator('#storyViewer')
  // The tap matters: a script link does its work only when it is followed, and its alert would
  // land in `foreign`.
  await viewer.getByRole('button', { name: 'evil', exact: true }).tap()
  await page.touchscreen.tap(300, 700)
  await expect(viewer.getByText('این استوری باز نشد')).toBeVisible()
  // What can't be shown is passed over.
  await expect(who(page)).not.toHaveText(/مینا/)
  await viewer.getByRole('button', { name: 'بستن' }).first().tap()
  await expect(viewer).toHaveCount(0)
  expect(foreign).toEqual([])
})
