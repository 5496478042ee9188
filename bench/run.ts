// How fast the app is, in numbers that hold on any machine: sizes, and ratios inside one run.
import { buildPage } from '../scripts/build'
import { chatList } from './chat-list'
import { firstVisit } from './first-visit'
import { offlineStart } from './offline-start'
import { listsAfterBreak, openingCost, talkCost } from './over-line'
import { silentServer } from './silent-server'
import { linksPerSecond } from './share-links'
import { sealedMessages } from './sealed-messages'
import { firstScreenSize } from './size'
import { afterNotice, liveMessage, threadPage } from './thread'

/**
 * An empty `OUT` falls back to the default as well, because of `||`.
 */
const OUT = process.env.OUT || '.dist-bench'
// This has to come before the rows: some of them, such as `firstScreenSize`, read or serve this
// directory without building it, while others build a trial copy beside it.
buildPage(OUT, 'production')

/**
 * A row sets a limit from above, from below, or both. `unit` is printed straight after the number,
 * so it carries its own leading space where one is wanted.
 */
interface Row {
  what: string
  most?: number
  least?: number
  unit: string
  measure: (out: string) => number | Promise<number>
}
const ROWS: Row[] = [
  { what: 'script and styles before the first screen, gzipped', most: 110, unit: ' kB', measure: firstScreenSize },
  {
    what: 'first visit at 400 kbit/s, the processor slowed four times: the first words',
    most: 1.6,
    unit: ' s',
    // This row and the next each make a whole visit and keep one half of the answer, so their two
    // numbers come from separate visits.
    measure: async out => (await firstVisit(out)).words,
  },
  { what: 'the same: the home can be used', most: 3.5, unit: ' s', measure: async out => (await firstVisit(out)).home },
  { what: 'drawing the list of 1,000 chats, against its markup put in bare', most: 1.5, unit: '×', measure: chatList },
  {
    what: 'drawing a thread page of 60 messages, against its markup put in bare',
    most: 1.5,
    unit: '×',
    measure: threadPage,
  },
  {
    what: 'a live message in a thread of 5,000, against one in a thread of 50',
    most: 1.3,
    unit: '×',
    measure: liveMessage,
  },
  {
    what: 'styles worked out for a live message after a short notice, against before it',
    most: 2,
    unit: '×',
    measure: afterNotice,
  },
  {
    what: 'opening 200 sealed messages, against the bare cryptography',
    most: 1.25,
    unit: '×',
    measure: sealedMessages,
  },
  {
    what: '15 texts back and forth in a list of 1,000 chats, all that goes over the line',
    most: 60,
    unit: ' kB',
    measure: talkCost,
  },
  {
    what: 'lists of 300 chats that come after a break at 256 kbit/s, while somebody talks',
    most: 1,
    unit: '',
    measure: listsAfterBreak,
  },
  {
    what: 'an opening among 100 chats, half with friends who were online, and one has written: all that goes over the line',
    most: 55,
    unit: ' kB',
    measure: openingCost,
  },
  { what: 'start from the device copy, offline, against an empty page', most: 3, unit: '×', measure: offlineStart },
  {
    what: 'with a silent server: start, list, a stored chat, an answer queued',
    most: 2,
    unit: ' s',
    // The processor runs at full speed here, as `slower` keeps its default of 1.
    measure: out => silentServer(out),
  },
  { what: 'the same with the processor slowed six times', most: 5, unit: ' s', measure: out => silentServer(out, 6) },
  {
    what: 'VPN share links that become a configuration, in a second',
    least: 20_000,
    unit: '',
    measure: linksPerSecond,
  },
]

// A limit that a row leaves out can't be missed by the ratios, sizes and times measured here. The
// rows run one after another, so that they don't slow each other down.
for (const { what, most = Infinity, least = 0, unit, measure } of ROWS) {
  const found = await measure(OUT)
  // A value exactly on the limit passes. The unrounded number is compared, so 1.504 against at
  // most 1.5 misses although it is printed as 1.50.
  const missed = found > most || found < least
  // Setting the exit code lets the remaining rows run and still ends the process with a failure. A
  // `measure` that throws stops the run at its row.
  if (missed) process.exitCode = 1
  console.log(
    `${missed ? '✗' : '✓'} ${what}: ${found.toFixed(2)}${unit} (${least ? `at least ${least}` : `at most ${most}`})`,
  )
}
