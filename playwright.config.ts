import { basename } from 'node:path'
import { defineConfig } from '@playwright/test'
import { LAUNCH_ARGS, QUICK_CHROMIUM } from './tests/helpers/chromium'

const OUT = (process.env.OUT ||= '.dist-test')

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.journey.ts',
  outputDir: `.test/${basename(OUT)}/journeys`,
  globalSetup: './tests/helpers/build.ts',
  // Browsers hardly run side by side: more workers take longer.
  workers: 2,
  timeout: 60_000,
  expect: { timeout: 10_000 },
  retries: process.env.CI ? 1 : 0,
  forbidOnly: !!process.env.CI,
  use: {
    viewport: { width: 390, height: 844 },
    locale: 'fa-IR',
    timezoneId: 'Asia/Tehran',
    permissions: ['camera', 'microphone', 'notifications'],
    // The trace holds the page itself at each step. Filming it too takes as much processor time as half the journey.
    trace: { mode: 'retain-on-failure', screenshots: false },
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: QUICK_CHROMIUM, args: LAUNCH_ARGS },
  },
})
