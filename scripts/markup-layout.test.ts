/*
 * Checks that `withoutLayout` takes the white space out of `html` templates that is only there for
 * layout, and keeps what a reader would see. Each row gives a name, a template as laid out and the
 * template meant, and both run through the same comparison.
 */
import { expect, test } from 'vitest'
import { withoutLayout } from './markup-layout.ts'

test.each([
  [
    'between tags, and at both ends, nothing is left',
    '`\n  <p>\n    <b>a</b>\n    <i>b</i>\n  </p>\n`',
    '`<p><b>a</b><i>b</i></p>`',
  ],
  [
    'beside words one space',
    '`\n  one\n  <b>two</b>\n  three\n  ${four}\n  five\n`',
    '`one <b>two</b> three ${four} five`',
  ],
  [
    'between two values what only they can tell, beside one and a tag none',
    '`\n  ${one}\n  ${two}\n  <b>${three}</b>\n`',
    '`${one}\t${two}<b>${three}</b>`',
  ],
  [
    'a space on one line, too, is layout where no word stands',
    '`<p>${one} ${two} <b>a b</b> <i>c</i> d <u>e</u></p> ${three}`',
    '`<p>${one}\t${two}<b>a b</b><i>c</i> d <u>e</u></p>${three}`',
  ],
  [
    'written out, a space stays, and none comes',
    "`\n  ${one}${' '}\n  <b>two</b>\n  ${''}, three\n`",
    "`${one}${' '}<b>two</b>${''}, three`",
  ],
  [
    'inside a tag one',
    '`\n  <input\n    type="text"\n    ${more}\n    value="a\n b" />\n`',
    '`<input type="text" ${more} value="a\n b">`',
  ],
  [
    'a template in a template',
    '`\n  <p>\n    ${\n      one &&\n      html`\n        <b>two</b>\n      `\n    }\n  </p>\n`',
    '`<p>${one && html`<b>two</b>`}</p>`',
  ],
])('%s', (_, laidOut, meant) => {
  const code = `const before = 1\nconst markup = html${laidOut}\nconst after = 2\n`
  const short = withoutLayout('x.ts', code)
  // Line breaks may be moved into `${ }` or behind a backtick, where they print nothing. Both
  // sides lose them here, so only differences in the markup itself count.
  const plain = (text: string): string => text.replace(/(?<=\$\{)\s+|\s+(?=\})|(?<=`)\n+/g, '').replace(/&&\s+/g, '&& ')
  expect(plain(short)).toBe(plain(`const before = 1\nconst markup = html${meant}\nconst after = 2\n`))
  // The first row's template spans five line breaks, so `const after` has index 7 before and must
  // have it afterwards, although the markup has shrunk to one line.
  expect(short.split('\n').indexOf('const after = 2'), 'each line keeps its number').toBe(
    code.split('\n').indexOf('const after = 2'),
  )
})
