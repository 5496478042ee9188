// Draws the pictures that come with the app: eight stickers, four animated pictures and the doodle tile for chat backgrounds.
//   npm i --no-save lucide-static@1.94.0 && node --import tsx scripts/pictures.ts
// LUCIDE names the package's folder when it lies elsewhere.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const INK = '#2b2433'
const BUBBLE =
  'M128 32C70 32 26 69 26 117c0 29 16 55 41 70l-7 36c-1 6 5 11 11 7l38-28c6 1 13 1 19 1 58 0 102-38 102-86S186 32 128 32z'
const HEART =
  'M128 218C60 172 26 136 26 94c0-33 24-56 54-56 20 0 38 11 48 29 10-18 28-29 48-29 30 0 54 23 54 56 0 42-34 78-102 124z'
const STAR =
  'M117 33c5-10 17-10 22 0l24 49 54 8c11 2 15 15 7 23l-39 38 9 54c2 11-9 19-19 14l-47-26-48 26c-10 5-21-3-19-14l9-54-39-38c-8-8-4-21 7-23l54-8z'
const FLAME =
  'M126 24c10 34 62 58 62 124 0 44-27 80-62 80s-66-32-66-76c0-30 16-48 26-66 4 14 10 22 18 26-2-32 6-62 22-88z'
const INNER_FLAME = 'M126 128c8 18 30 30 30 58 0 24-13 38-30 38s-32-14-32-36c0-26 24-36 32-60z'

const eyes = (drawing: (x: number) => string, y = 108): string =>
  `<g transform="translate(0 ${y})">${drawing(92)}${drawing(164)}</g>`
const line = (path: string, width = 9): string =>
  `<path d="${path}" stroke="${INK}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`
const open = eyes(
  x => `<ellipse cx="${x}" cy="0" rx="10" ry="13" fill="${INK}"/><circle cx="${x + 4}" cy="-5" r="4" fill="#fff"/>`,
)
const merry = eyes(x => line(`M${x - 15} 6q15-20 30 0`))
const smile = line('M102 142q26 24 52 0')
const grin = `<path d="M92 134h72c0 26-16 42-36 42s-36-16-36-42z" fill="${INK}"/><path d="M106 168c4-10 14-14 22-14s18 4 22 14c-6 5-13 8-22 8s-16-3-22-8z" fill="#ff7f8f"/>`
const cheeks =
  '<ellipse cx="66" cy="138" rx="13" ry="8" fill="#ff5f7a" opacity=".35"/><ellipse cx="190" cy="138" rx="13" ry="8" fill="#ff5f7a" opacity=".35"/>'
const small = (path: string, x: number, y: number, size: number, fill: string): string =>
  `<path transform="translate(${x - 128 * size} ${y - 128 * size}) scale(${size})" d="${path}" fill="${fill}"/>`

/** A paper sticker: the white rim keeps it visible on any background. */
const sticker = (shape: string, fill: string, face: string): string =>
  `<path d="${shape}" fill="#fff" stroke="#fff" stroke-width="22" stroke-linejoin="round"/><path d="${shape}" fill="${fill}"/>${face}`

const tears = [78, 164].map(x => `<path d="M${x} 118h14v42a7 7 0 0 1-14 0z" fill="#e9f4ff"/>`).join('')
const STICKERS: Record<string, string> = {
  smile: sticker(BUBBLE, '#ffcb52', open + smile + cheeks),
  laugh: sticker(
    BUBBLE,
    '#ffb545',
    merry +
      grin +
      '<path d="M46 116c-12 12-14 24-6 28s16-8 6-28zM210 116c12 12 14 24 6 28s-16-8-6-28z" fill="#6cb8ff"/>',
  ),
  cry: sticker(BUBBLE, '#83b6ff', eyes(x => line(`M${x - 15}-4q15 16 30 0`)) + tears + line('M108 164q20-20 40 0')),
  cool: sticker(
    BUBBLE,
    '#62d3a0',
    `<path d="M54 92h148v14c0 22-14 34-32 34s-30-10-34-28h-16c-4 18-16 28-34 28s-32-12-32-34z" fill="${INK}"/>` +
      '<path d="M70 102h18l-12 20zM152 102h18l-12 20z" fill="#fff" opacity=".55"/>' +
      line('M108 160q26 14 44-6'),
  ),
  love: sticker(
    BUBBLE,
    '#ff9dbb',
    small(HEART, 92, 106, 0.23, '#e02c58') + small(HEART, 164, 106, 0.23, '#e02c58') + smile + cheeks,
  ),
  heart: sticker(
    HEART,
    '#f1486e',
    open +
      smile +
      '<path d="M56 82c3-12 12-19 24-20" stroke="#fff" stroke-width="9" stroke-linecap="round" opacity=".6"/>',
  ),
  star: sticker(STAR, '#ffc83d', `<g transform="translate(20 22) scale(.84)">${merry}${smile}${cheeks}</g>`),
  fire: sticker(
    FLAME,
    '#ff7a3d',
    `<path d="${INNER_FLAME}" fill="#ffd15c" transform="translate(-50 -66) scale(1.4 1.3)"/>
    <g transform="translate(23 54) scale(.8)">${open}${smile}</g>`,
  ),
}

/** Motion that belongs to the picture itself, so that it runs wherever the picture is shown. */
const turning = (type: string, values: string, seconds: number, more = ''): string =>
  `<animateTransform attributeName="transform" type="${type}" values="${values}" dur="${seconds}s" repeatCount="indefinite" calcMode="spline" ${more}/>`
const ease = (steps: number): string => `keySplines="${Array(steps).fill('.4 0 .4 1').join(';')}"`
const centred = (moving: string, drawing: string, x = 128, y = 128): string =>
  `<g transform="translate(${x} ${y})"><g>${moving}<g transform="translate(${-x} ${-y})">${drawing}</g></g></g>`
const ground = (colour: string): string => `<rect width="256" height="256" fill="${colour}"/>`

const GIFS: Record<string, string> = {
  'heart-pulse':
    ground('#ffe3ea') +
    centred(
      turning('scale', '.72;.86;.74;.84;.72;.72', 1.2, `keyTimes="0;.15;.3;.45;.65;1" ${ease(5)}`),
      `<path d="${HEART}" fill="#f1486e"/>`,
    ),
  'star-spin':
    ground('#e6ecff') +
    centred(turning('rotate', '0;360', 2.4, 'keySplines=".6 0 .3 1"'), small(STAR, 128, 128, 0.8, '#ffc02e')),
  'ball-bounce':
    ground('#dff5ea') +
    `<g transform="translate(128 212)"><ellipse rx="46" ry="8" fill="#1c7a50" opacity=".25">${turning('scale', '1;.5;1', 0.9, 'keySplines=".2 .6 .4 1;.6 0 .8 .4"')}</ellipse></g>` +
    `<g>${turning('translate', '0 0;0 -112;0 0', 0.9, 'keySplines=".2 .6 .4 1;.6 0 .8 .4"')}<circle cx="128" cy="168" r="42" fill="#ff7a3d"/>
      <path d="M86 168h84M128 126v84M98 138c20 18 20 42 0 60M158 138c-20 18-20 42 0 60" stroke="#8a3210" stroke-width="5" transform="rotate(20 128 168)"/></g>`,
  'fire-flicker':
    ground('#2b2233') +
    centred(
      turning('scale', '.92 .88;.86 .98;.95 .9;.88 .95;.92 .88', 0.9, ease(4)),
      `<path d="${FLAME}" fill="#ff7a3d"/>`,
      126,
      226,
    ) +
    centred(
      turning('scale', '1 1.05;1.1 .92;.96 1.12;1 1.05', 0.6, ease(3)),
      `<path d="${INNER_FLAME}" fill="#ffd15c"/>`,
      126,
      224,
    ),
}

/** Line drawings strewn over a tile that joins itself on every side: nothing crosses its edge. */
function doodle(): string {
  const drawings =
    `message-circle heart plane coffee music camera star rocket gift moon cat sun phone key-round leaf lock cloud ice-cream-cone anchor umbrella
    smile send book-open flower-2 headphones`.split(/\s+/)
  const size = 280
  const across = 5
  const cell = size / across
  return drawings
    .map((name, i) => {
      const file = readFileSync(
        join(process.env.LUCIDE || 'node_modules/lucide-static', 'icons', `${name}.svg`),
        'utf8',
      )
      const drawing = /<svg[^>]*>([^]*)<\/svg>/
        .exec(file)![1]!
        .replace(/\s*\n\s*/g, '')
        .replace(/ \/>/g, '/>')
        .replaceAll('fill="currentColor"', '')
      const row = Math.floor(i / across)
      const column = i % across
      const x = column * cell + cell / 2 + (row % 2 ? 4 : -4)
      const y = row * cell + cell / 2 + (column % 2 ? 4 : -4)
      const scale = 1.05 + ((i * 7) % 5) / 12
      const turn = ((i * 53) % 60) - 30
      return `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale.toFixed(2)}) translate(-12 -12)">${drawing}</g>`
    })
    .join('\n')
}

function save(file: string, box: number, drawing: string, more = ''): void {
  writeFileSync(
    `public/${file}.svg`,
    `<svg xmlns="http://www.w3.org/2000/svg" width="${box}" height="${box}" viewBox="0 0 ${box} ${box}" fill="none"${more}>${drawing}</svg>\n`,
  )
}

for (const folder of ['stickers', 'gifs', 'wallpapers']) mkdirSync(`public/${folder}`, { recursive: true })
for (const [name, drawing] of Object.entries(STICKERS)) save(`stickers/${name}`, 256, drawing)
for (const [name, drawing] of Object.entries(GIFS)) save(`gifs/${name}`, 256, drawing)
save(
  'wallpapers/doodle',
  280,
  doodle(),
  ' stroke="#fff" stroke-opacity=".2" stroke-width="1.4" stroke-linecap="round" stroke-linejoin="round"',
)
