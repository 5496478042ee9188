import { basename } from 'node:path'
import { defineConfig } from '@playwright/test'
import { LAUNCH_ARGS, QUICK_CHROMIUM } from './tests/helpers/chromium'
import type { Servers } from './tests/helpers/journey'

const OUT = (process.env.OUT ||= '.dist-test')
const LONG = '**/{bad-links,calls,voice}.journey.ts'

export default defineConfig<object, Servers>({
  testDir: 'tests',
  // The longest files begin first: at the end the other workers would wait for them.
  projects: [
    { name: 'long', testMatch: LONG },
    { name: 'others', testMatch: '**/*.journey.ts', testIgnore: LONG },
    // The main ways once more, on a server that knows only what every server of this service knows.
    { name: 'plain', testMatch: '**/*.journey.ts', grep: /@plain/, use: { plain: true } },
  ],
  outputDir: `.test/${basename(OUT)}/journeys`,
  globalSetup: './tests/helpers/build.ts',
  // Half as many workers as processors: a browser keeps about two of them busy.
  workers: '50%',
  // Slow isn't stuck: what hasn't come after half a minute fails, and as long as steps follow each other a journey may take its time.
  timeout: 300_000,
  expect: { timeout: 30_000 },
  retries: process.env.CI ? 1 : 0,
  forbidOnly: !!process.env.CI,
  use: {
    actionTimeout: 30_000,
    navigationTimeout: 30_000,
    viewport: { width: 390, height: 844 },
    locale: 'fa-IR',
    timezoneId: 'Asia/Tehran',
    permissions: ['camera', 'microphone', 'notifications'],
    // A trace slows every journey down by a tenth. `--trace on` takes one of a journey that failed.
    trace: 'on-first-retry',
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: QUICK_CHROMIUM, args: LAUNCH_ARGS },
  },
})
