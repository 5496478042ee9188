// What the sheets about stories have in common: one thing to save, and lists that come from the server.
import { $ } from '../../core/dom'
import { tellFailure } from '../../core/failures'
import { fill, html, type Markup, type Part } from '../../core/markup'
import { api } from '../../core/net/api'
import { untilGone } from '../../core/net/until-gone'
import { busyButton } from '../../core/ui/busy'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { failedState, skeletonRows } from '../../core/ui/states'
import { toast } from '../../core/ui/toast'
import './sheets.css'

interface SaveSheet {
  title: Part
  note?: string
  body: Markup
  /** The button's words. */
  button: string
  /** Answers what to tell then; nothing when the sheet has to stay. */
  save: () => Promise<string | void>
}

/** Its form. With what was entered it stays until that is saved. */
export function saveSheet({ title, note, body, button, save }: SaveSheet): {
  form: HTMLFormElement
  submit: HTMLButtonElement
} {
  let form!: HTMLFormElement, submit!: HTMLButtonElement
  sheet(
    html`
      <h2 class="story-title">${title}</h2>
      <form class="story-form">
        ${
          note &&
          html`
            <p class="story-note">${note}</p>
          `
        }
        ${body}
        <button class="button main wide">${button}</button>
      </form>
    `,
    panel => {
      form = $<HTMLFormElement>('form', panel)!
      submit = form.lastElementChild as HTMLButtonElement
      form.onsubmit = event => {
        event.preventDefault()
        if ($('.busy', form)) return toast('عکس هنوز در راه است — چند لحظهٔ دیگر')
        void busyButton(submit, submit.textContent, () => finish(form, save))
      }
    },
  )
  return { form, submit }
}

/** Does what the sheet is for, closes it and tells; after a failure the sheet stays. */
export async function finish(inside: HTMLElement, save: () => Promise<string | void>): Promise<void> {
  let told: string | void
  try {
    told = await save()
  } catch (failure) {
    return tellFailure(failure, 'خطا')
  }
  if (!told) return
  if (inside.isConnected) closeSheet()
  toast(told)
}

/** Fills a place with the server's answer: a skeleton until it has come, a way to try again if it doesn't. */
export async function fillFrom<Answer>(
  place: HTMLElement,
  path: string,
  draw: (answer: Answer) => void,
): Promise<void> {
  fill(place, skeletonRows(3))
  let answer: Answer
  try {
    answer = await api<Answer>(path)
  } catch {
    fill(place, failedState())
    $<HTMLButtonElement>('[data-retry]', place)!.onclick = event => {
      event.preventDefault()
      void fillFrom(place, path, draw)
    }
    return
  }
  if (place.isConnected) draw(answer)
}

/** What is gone already, by a request whose answer got lost or on another device, is as good as deleted. */
export async function erase(path: string): Promise<void> {
  await untilGone(api(path, { method: 'DELETE' }))
}
