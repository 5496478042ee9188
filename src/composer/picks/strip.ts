import { $, $$, reducedMotion } from '../../core/dom'

/** Tabs that follow the scrolling of their sections, and lead to them. */
export function wireTabs(tabs: HTMLElement, body: HTMLElement): void {
  const mark = (): void => {
    const sections = $$('[data-section]', body)
    const now = sections.findLast(one => one.offsetTop <= body.scrollTop + 12) ?? sections[0]
    for (const one of $$('[data-to]', tabs))
      one.setAttribute('aria-current', String(one.dataset.to === now?.dataset.section))
  }
  let frame = 0
  body.onscroll = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0
      mark()
    })
  }
  tabs.onclick = ({ target }) => {
    const to = (target as Element).closest<HTMLElement>('[data-to]')?.dataset.to
    if (to)
      body.scrollTo({
        top: $(`[data-section="${to}"]`, body)!.offsetTop,
        behavior: reducedMotion() ? 'instant' : 'smooth',
      })
  }
  requestAnimationFrame(mark)
}
