// Writes src/core/ui/icon-symbols.ts: the lucide drawings that the source names in `icon('…')`, `solid('…')` or `#i-…`.
//   npm i --no-save lucide-static@1.94.0 && node --import tsx scripts/icon-sprite.ts
// LUCIDE names the package's folder when it lies elsewhere.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { iconNames } from './icon-names'

/** The source names these apart from their call. */
const APART = ['arrow-down', 'arrow-up']

const lucide = join(process.env.LUCIDE || 'node_modules/lucide-static', 'icons')
const source = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter(file => file.endsWith('.ts') && !/\.test\.ts$|icon-symbols/.test(file))
  .map(file => readFileSync(join('src', file), 'utf8'))
const names = [...new Set([...APART, ...source.flatMap(iconNames)])].sort()

const unknown = names.filter(name => !existsSync(join(lucide, `${name}.svg`)))
if (unknown.length) console.error(`lucide has no ${unknown.join(', ')}`)

const symbols = names
  .filter(name => !unknown.includes(name))
  .map(name => {
    const drawing = /<svg[^>]*>([^]*)<\/svg>/.exec(readFileSync(join(lucide, `${name}.svg`), 'utf8'))![1]!
    return `<symbol id="i-${name}" viewBox="0 0 24 24">${drawing.replace(/\s*\n\s*/g, '').replace(/ \/>/g, '/>')}</symbol>`
  })
writeFileSync(
  'src/core/ui/icon-symbols.ts',
  `// Made by scripts/icon-sprite.ts. Drawings: Lucide (https://lucide.dev), ISC licence.
import { html, type Markup } from '../markup'

export const ICON_SPRITE: Markup = html\`<svg class="sprite" aria-hidden="true">
${symbols.join('\n')}
</svg>\`
`,
)
console.log(`${symbols.length} drawings`)
if (unknown.length) process.exitCode = 1
