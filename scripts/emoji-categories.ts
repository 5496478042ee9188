// Writes src/core/ui/emoji-categories.ts from the plan in emoji-lists.ts.
//   npm i --no-save emojibase-data@17.0.0 && node --import tsx scripts/emoji-categories.ts
// EMOJIBASE names the package's folder when it lies elsewhere.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { graphemes } from '../src/core/ui/emoji'
import { PLANS } from './emoji-lists'

const folder = process.env.EMOJIBASE || 'node_modules/emojibase-data'
const read = <T>(file: string): T => JSON.parse(readFileSync(join(folder, file), 'utf8')) as T
const emoji = read<{ emoji: string; subgroup?: number }[]>('en/data.json')
const { subgroups } = read<{ subgroups: Record<string, string> }>('meta/groups.json')

/** The data marks every emoji as one; only those that would otherwise be text may carry the mark. */
const qualified = (sign: string): string => (/^\p{Emoji_Presentation}\uFE0F$/u.test(sign) ? sign.slice(0, -1) : sign)
const group = (name: string): string[] =>
  emoji
    .filter(one => one.subgroup !== undefined && subgroups[one.subgroup] === name && !one.emoji.includes('\u200D'))
    .map(one => qualified(one.emoji))

const categories = PLANS.map(({ key, icon, name, holds, without }) => {
  const left = new Set(graphemes(without))
  const list = holds
    .split(/\s+/)
    .flatMap(part => (/^[a-z]/.test(part) ? group(part) : graphemes(part)))
    .filter(sign => !left.has(sign))
  return { key, icon, name, list: [...new Set(list)] }
})

writeFileSync(
  'src/core/ui/emoji-categories.ts',
  `// Made by scripts/emoji-categories.ts. Groups and order: emojibase-data (MIT licence).
export interface EmojiCategory { key: string; icon: string; name: string; list: string[] }

const category = (key: string, icon: string, name: string, list: string): EmojiCategory => ({ key, icon, name, list: list.split(' ') })

export const EMOJI_CATEGORIES: readonly EmojiCategory[] = [
${categories.map(({ key, icon, name, list }) => `  category('${key}', '${icon}', '${name}',\n    '${list.join(' ')}'),`).join('\n')}
]
`,
)
for (const { key, list } of categories) console.log(key, list.length)
