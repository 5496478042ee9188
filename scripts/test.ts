// Everything that can be tested: the build, the unit tests, the journeys in a real browser. Ends with one count.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { basename } from 'node:path'
import { CHROMIUM } from '../tests/helpers/chromium'
import { buildPage } from './build'

interface Count {
  passed: number
  failed: number
  skipped: number
}

const OUT = (process.env.OUT ||= '.dist-test')
const REPORTS = `.test/${basename(OUT)}`
mkdirSync(REPORTS, { recursive: true })

/** Runs one runner and reads its report; a file that can't load reports no test, so a failed run counts as one failure at least. */
function run(command: string[], report: string, read: (report: never) => Count): Count {
  rmSync(report, { force: true })
  const { status } = spawnSync(process.execPath, command, {
    stdio: 'inherit',
    env: { ...process.env, PLAYWRIGHT_JSON_OUTPUT_FILE: report },
  })
  let count: Count = { passed: 0, failed: 0, skipped: 0 }
  try {
    count = read(JSON.parse(readFileSync(report, 'utf8')) as never)
  } catch {
    /* it broke before it could write one */
  }
  return status === 0 ? count : { ...count, failed: Math.max(1, count.failed) }
}

function units(): Count {
  const report = `${REPORTS}/unit.json`
  return run(
    ['node_modules/vitest/vitest.mjs', 'run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
    report,
    (found: { numPassedTests: number; numFailedTests: number; numPendingTests: number }) => ({
      passed: found.numPassedTests,
      failed: found.numFailedTests,
      skipped: found.numPendingTests,
    }),
  )
}

const PLAYWRIGHT = ['node_modules/@playwright/test/cli.js', 'test']

/** Those that measure sound and picture run when nothing else does. */
const JOURNEYS = { journeys: ['--grep-invert=@alone'], alone: ['--grep=@alone', '--workers=1'] }

function journeys(): Count[] {
  if (CHROMIUM) {
    return Object.entries(JOURNEYS).map(([name, which]) =>
      run(
        [...PLAYWRIGHT, ...which, '--reporter=list,json', `--output=${REPORTS}/${name}`],
        `${REPORTS}/${name}.json`,
        ({ stats }: { stats: { expected: number; flaky: number; unexpected: number; skipped: number } }) => ({
          passed: stats.expected + stats.flaky,
          failed: stats.unexpected,
          skipped: stats.skipped,
        }),
      ),
    )
  }
  const list = spawnSync(process.execPath, [...PLAYWRIGHT, '--list'], { encoding: 'utf8' }).stdout
  const skipped = Number(/Total: (\d+)/.exec(list)?.[1] ?? 0)
  console.log(
    `\nNo Chromium on PATH, so ${skipped} journeys were not run. Debian: apt-get install chromium fonts-noto-color-emoji`,
  )
  return [{ passed: 0, failed: process.env.CI ? 1 : 0, skipped }]
}

buildPage(OUT, 'trial')
const counts = [units(), ...journeys()]
const sum = (kind: keyof Count): number => counts.reduce((total, count) => total + count[kind], 0)
const skipped = sum('skipped')
console.log(`\n${sum('passed')} passed, ${sum('failed')} failed${skipped ? `, ${skipped} skipped` : ''}`)
process.exitCode = sum('failed') ? 1 : 0
