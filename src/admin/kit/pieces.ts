// What the console's tools share beside their controls.
import { $, $$ } from '../../core/dom'
import { element, html, type Markup } from '../../core/markup'
import { icon } from '../../core/ui/icons'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { tellAdmin } from './save'

export function admSec(title: string, subtitle?: string): Markup {
  return html`
    <div class="adm-sec">
      <h3>${title}</h3>
      ${
        subtitle &&
        html`
          <p>${subtitle}</p>
        `
      }
    </div>
  `
}

export function admCopyBtn(text: string | number): Markup {
  return html`
    <button type="button" class="adm-copy" data-adm-copy="${text}">کپی</button>
  `
}

/** A row that leads to another tool; the caller finds it by its marks. */
export function admLinkRow(marks: Markup, sign: Markup, title: string, subtitle?: string): Markup {
  return html`
    <button type="button" class="row adm-tool" ${marks}>
      <span class="mark-box">${sign}</span>
      <span class="row-body">
        <span class="row-title">${title}</span>
        ${
          subtitle &&
          html`
            <span class="row-line">${subtitle}</span>
          `
        }
      </span>
      ${icon('chevron-right')}
    </button>
  `
}

/** The note of a queue whose last card has gone. */
export function admEmptyIfNone(list: Element | null | undefined, words: string): void {
  if (!list || $('.adm-none', list) || $$('.adm-queue:not(.adm-gone)', list).some(card => !card.hidden)) return
  list.append(
    element(html`
      <p class="adm-none">${words}</p>
    `),
  )
}

export function admDanger({
  title = '',
  body = '',
  ok = 'تأیید',
  cancel = 'انصراف',
}: {
  title?: string
  body?: string
  ok?: string
  cancel?: string
}): Promise<boolean> {
  const head = title.replace(/[:\n]+/g, ' ').trim()
  return uiConfirm(`${head}${head.length >= 2 && head.length <= 40 ? ':' : ''}\n\n${body}`.trim(), {
    ok,
    cancel,
    danger: true,
  })
}

/** For what has been done already and can be taken back while the words stand. */
export function admUndoToast(message: string, undo: () => unknown): void {
  toast(`${message} · برای برگرداندن بزن`, {
    onTap: () =>
      void (async () => {
        try {
          await undo()
          toast('برگشت ✅')
        } catch (failure) {
          tellAdmin(failure, 'برنگشت')
        }
      })(),
  })
}

const GONE_MS = 340

/** Takes a finished card out of its list, which stays where it is; the cards below close the gap. */
export function admCollapse(card: HTMLElement | null | undefined, after?: () => void): void {
  if (!card) return after?.()
  card.classList.add('adm-gone')
  setTimeout(() => {
    const below: HTMLElement[] = []
    const stood: number[] = []
    // Those out of view, perhaps thousands, move unseen.
    for (
      let next = card.nextElementSibling as HTMLElement | null, top = 0;
      next && top <= innerHeight;
      next = next.nextElementSibling as HTMLElement | null
    ) {
      below.push(next)
      stood.push((top = next.getBoundingClientRect().top))
    }
    card.remove()
    below.forEach((one, at) => {
      one.style.setProperty('--by', `${stood[at]! - one.getBoundingClientRect().top}px`)
      one.classList.add('adm-up')
      one.addEventListener('animationend', () => one.classList.remove('adm-up'), { once: true })
    })
    after?.()
  }, GONE_MS)
}
