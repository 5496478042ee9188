// Lights up the words that were looked for, inside the message that has them.
import { $, $$ } from '../core/dom'
import { findFolded } from '../core/text'

export function markSearchHit(id: number, query: string): void {
  clearSearchMarks()
  const words = $(`#msg-${id} > .bubble > .text`)
  if (!words) return
  const texts: Text[] = []
  const walk = document.createTreeWalker(words, NodeFilter.SHOW_TEXT)
  // The unseen copy of the stamp, which keeps its corner free, isn't what anybody wrote.
  while (walk.nextNode())
    if (!walk.currentNode.parentElement!.closest('.stamp-pad')) texts.push(walk.currentNode as Text)
  for (const text of texts) {
    // From the end, so that the places before it still hold.
    for (const [from, to] of findFolded(text.data, query).reverse()) {
      const hit = text.splitText(from)
      hit.splitText(to - from)
      const mark = document.createElement('mark')
      mark.className = 'hl'
      hit.replaceWith(mark)
      mark.append(hit)
    }
  }
}

export function clearSearchMarks(): void {
  for (const mark of $$('#messages mark.hl')) {
    const words = mark.parentNode!
    mark.replaceWith(...mark.childNodes)
    words.normalize()
  }
}
