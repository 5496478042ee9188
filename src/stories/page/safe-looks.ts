// What another person's story says about its looks, before it becomes a style: a colour or a gradient runs and fetches nothing.

/** The grounds of coloured stories. The first one is the default everywhere. */
export const STORY_BGS = [
  'linear-gradient(135deg,#3390ec,#5b6ef5)',
  'linear-gradient(135deg,#f09433,#e6683c,#dc2743,#cc2366,#bc1888)',
  'linear-gradient(135deg,#dc2743,#bc1888)',
  'linear-gradient(135deg,#16a34a,#0ea5a4)',
  'linear-gradient(135deg,#9b5cf6,#6366f1)',
  'linear-gradient(135deg,#fa709a,#fee140)',
  'linear-gradient(135deg,#4facfe,#00f2fe)',
  'linear-gradient(135deg,#43e97b,#38f9d7)',
  'linear-gradient(135deg,#ff6a88,#ff99ac)',
  'linear-gradient(135deg,#a18cd1,#fbc2eb)',
  'linear-gradient(160deg,#0b0f1a,#7c5cff)',
  'linear-gradient(135deg,#1f2937,#0f172a)',
] as const

const FUNCTIONS = /^((repeating-)?(linear|radial|conic)-gradient|rgba?|hsla?)$/i

/** A colour or a gradient, else the first ground of all. */
export function safeBackground(value: unknown): string {
  const isSafe =
    typeof value === 'string' &&
    /^[\w\s#.,%()-]{3,300}$/.test(value) &&
    Array.from(value.matchAll(/([\w-]*)\(/g), ([, name]) => name!).every(name => FUNCTIONS.test(name))
  return isSafe ? value : STORY_BGS[0]
}

/** "#" and six digits, in small letters, else white. */
export function safeHex(value: unknown): string {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value.toLowerCase() : '#ffffff'
}

/** The address from which a story's picture or video loads. */
export { mediaSrv as svSrc } from '../../core/net/origins'
