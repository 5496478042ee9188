import { deviceMemory } from '../device'

export const REACTION_SET: readonly string[] = ['👍', '❤️', '😂', '😮', '😢', '🙏', '🔥']

/** Animated pictures that come with the app. */
export const STARTER_GIFS: readonly string[] = ['heart-pulse', 'star-spin', 'ball-bounce', 'fire-flicker'].map(
  name => `/gifs/${name}.svg`,
)

/** Making it keeps a slow phone busy for a fifth of a second, so that waits for its first use. */
let splitter: Intl.Segmenter | undefined

/** A text as the characters that people see: one entry for an emoji, however many code points it has. */
export function graphemes(text: string): string[] {
  if (typeof Intl.Segmenter !== 'function') return Array.from(text)
  splitter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  return Array.from(splitter.segment(text), part => part.segment)
}

/** Browsers before 2021 know no pattern for it: flags, keys, and pictures with their skins and joined others. */
const PICTURE = '\\p{Extended_Pictographic}[\\uFE0F\\u{1F3FB}-\\u{1F3FF}]*'
const ONE = new RegExp(
  `^(\\p{Regional_Indicator}{2}|[#*\\d]\\uFE0F?\\u20E3|${PICTURE}(\\u200D${PICTURE}){0,3}[\\u{E0020}-\\u{E007F}]{0,6})$`,
  'u',
)

/** Whether a text is one emoji and nothing else. */
export const isEmoji = (text: string): boolean => ONE.test(text)

const FREQUENCY = 'emojiFreq'

/** How often each emoji was used on this device; none when what is stored can't be read. */
function counts(): Record<string, number> | null {
  if (deviceMemory.get(FREQUENCY) === null) return {}
  const stored = deviceMemory.json<Record<string, number>>(FREQUENCY)
  return stored && typeof stored === 'object' && !Array.isArray(stored) ? stored : null
}

export function bumpEmoji(emoji: string): void {
  const used = counts()
  if (used) deviceMemory.setJson(FREQUENCY, { ...used, [emoji]: (Number(used[emoji]) || 0) + 1 })
}

/** The most used emoji of this device; of two used equally often, the one that was used first. */
export function topEmojis(most = 16): string[] {
  return Object.entries(counts() ?? {})
    .sort(([, a], [, b]) => b - a)
    .slice(0, most)
    .map(([emoji]) => emoji)
}
