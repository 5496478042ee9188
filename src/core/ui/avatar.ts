import { $$ } from '../dom'
import { outside } from '../i18n/lang'
import { html, type Markup } from '../markup'
import { once } from '../once'
import { safeMedia } from '../safe'

export const AVA_GRADS: readonly string[] = [
  ['#5B8DF0', '#2D68E0'],
  ['#F0A95B', '#E0772F'],
  ['#46C9B0', '#1FA98F'],
  ['#C49BF5', '#8B5CF0'],
  ['#F58BA8', '#E0457B'],
  ['#7BC86C', '#3FA82F'],
  ['#5BC0E0', '#2D9CDB'],
  ['#F0C46B', '#E0A33C'],
].map(([from, to]) => `linear-gradient(135deg, ${from}, ${to})`)

/** Which of the gradients a text gets; a person keeps one colour on every screen. */
export function avaHash(text?: string | null): number {
  let hash = 0
  for (const unit of (text || '؟').split('')) hash = (Math.imul(hash, 31) + unit.charCodeAt(0)) >>> 0
  return hash % AVA_GRADS.length
}

/** The first letter of a name on its colour, under the photo if there is one. `data-ava` says that it has its colour. */
export function avatarHtml(
  { title, avatar }: { title?: string | null; avatar?: string | null },
  online = false,
): Markup {
  const [letter = '؟'] = outside.name((title ?? '').trim())
  const photo = safeMedia(avatar)
  return html`
    <span class="avatar" data-ava="1" style="background: ${AVA_GRADS[avaHash(title)]}">
      <span aria-hidden="true">${letter}</span>
      ${
        photo &&
        html`
          <img src="${photo}" alt="" loading="lazy" decoding="async" />
        `
      }
      ${
        online &&
        html`
          <i class="online"></i>
        `
      }
    </span>
  `
}

/** Colours an avatar that was drawn with only its letter. */
function decorateAvatar(avatar?: HTMLElement | null): void {
  const text = avatar?.textContent.trim()
  if (!avatar || !text || avatar.dataset.ava || avatar.querySelector('img')) return
  avatar.dataset.ava = '1'
  avatar.style.background = AVA_GRADS[avaHash(text)]!
  avatar.style.color = '#fff'
}

/** Colours every avatar in the page, now and later, and lets the letter show where a photo can't be loaded. */
export function startAvatarDecorator(): void {
  $$('.avatar').forEach(decorateAvatar)
  once('avatars', () => {
    document.addEventListener(
      'error',
      ({ target }) => {
        if (target instanceof HTMLImageElement && target.closest('.avatar[data-ava]')) target.remove()
      },
      true,
    )
    if (typeof MutationObserver !== 'function') return
    new MutationObserver(changes => {
      for (const added of changes.flatMap(change => [...change.addedNodes])) {
        if (!(added instanceof HTMLElement)) continue
        if (added.matches('.avatar')) decorateAvatar(added)
        $$('.avatar', added).forEach(decorateAvatar)
      }
    }).observe(document.body, { childList: true, subtree: true })
  })
}
