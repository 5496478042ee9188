// A bar that stands in the header's place for a while.
import { $ } from '../core/dom'
import { element, type Markup } from '../core/markup'
import './head-cover.css'

/** Nothing when no chat is open. */
export function coverHead(content: Markup): HTMLElement | undefined {
  const head = $('#chatHead')
  if (!head) return undefined
  const bar = element(content)
  bar.classList.add('head-cover')
  head.inert = true
  head.after(bar)
  return bar
}

export function uncoverHead(bar: HTMLElement | null): void {
  bar?.remove()
  const head = $('#chatHead')
  if (head) head.inert = false
}
