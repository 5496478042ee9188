import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { fill, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { avatarHtml } from '../../core/ui/avatar'
import { busyButton } from '../../core/ui/busy'
import { dropUrl, urlOf } from '../../core/ui/file-address'
import { guard } from '../../core/ui/guard'
import { SET_IC } from '../../core/ui/icons'
import { whenGone } from '../../core/ui/layer'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { kindWord } from '../kind'
import { haveWhole } from '../whole-record'
import { PHOTO_MS, smallPhoto } from './photos'

const SAVE = 'ذخیره تغییرات'

/** Name, words and photo of a group or channel. The given record takes over what was saved. */
export async function editChatSheet(chat: Chat, saved?: () => void): Promise<void> {
  if (!(await haveWhole(chat))) return
  const kind = kindWord(chat)
  sheet(
    html`
      <h2>ویرایش ${kind}</h2>
      <div class="photo-head">
        <button data-pick aria-label="انتخاب عکس"></button>
        <div>
          <button class="button soft" data-pick>${chat.avatar ? 'تغییر عکس' : 'افزودن عکس'}</button>
          <button class="button bare away" data-remove>حذف عکس</button>
        </div>
      </div>
      <form novalidate>
        <label class="field">
          <span class="field-label">نام ${kind}</span>
          <span class="field-box">
            <input
              name="title"
              dir="auto"
              value="${chat.title}"
              maxlength="80"
              placeholder="نام ${kind}"
              autocomplete="off" />
          </span>
        </label>
        <label class="field">
          <span class="field-label">توضیحات</span>
          <span class="field-box">
            <textarea
              name="about"
              dir="auto"
              rows="3"
              maxlength="500"
              placeholder="چند کلمه درباره‌ی این ${kind}… (اختیاری)">
${chat.description}</textarea>
          </span>
        </label>
        <p class="form-error" role="alert"></p>
        <button class="button main wide sheet-go">${SAVE}</button>
      </form>
    `,
    panel => {
      const form = $<HTMLFormElement>('form', panel)!
      let photo: PhotoChoice
      const choose = (choice: PhotoChoice): void => {
        if (photo instanceof File) dropUrl(photo)
        photo = choice
        const avatar = photo instanceof File ? urlOf(photo) : photo === 'removed' ? '' : chat.avatar
        fill(
          $('.photo-head > button', panel)!,
          html`
            ${avatarHtml({ title: chat.title, avatar })}
            <span class="avatar-edit">${SET_IC.cam}</span>
          `,
        )
        $('[data-remove]', panel)!.hidden = !avatar
      }
      choose(undefined)
      whenGone(panel, () => {
        if (photo instanceof File) dropUrl(photo)
      })

      $('.photo-head', panel)!.onclick = ({ target }) => {
        if ((target as Element).closest('[data-remove]')) choose(chat.avatar ? 'removed' : undefined)
        else if ((target as Element).closest('[data-pick]'))
          app.pickFile(
            'image/*',
            file =>
              void guard(async () => {
                const smaller = await smallPhoto(file)
                if (panel.isConnected) choose(smaller)
              }),
          )
      }
      // The record may change under the open sheet: what nobody has touched here isn't sent.
      const given = wordsIn(form)
      form.onsubmit = event => {
        event.preventDefault()
        void busyButton($<HTMLButtonElement>('.button.main', form)!, SAVE, () => save(chat, form, given, photo, saved))
      }
    },
  )
}

/** Undefined leaves the photo as it is. */
export type PhotoChoice = File | 'removed' | undefined

/** Only what differs from the record; null when nothing does. */
export function changesOf(
  chat: Pick<Chat, 'title' | 'description'>,
  title: string,
  description: string,
  photo: PhotoChoice,
): FormData | null {
  const changes = new FormData()
  if (title !== chat.title) changes.append('title', title)
  if (description !== (chat.description ?? '')) changes.append('description', description)
  if (photo === 'removed') changes.append('remove_avatar', '1')
  else if (photo) changes.append('avatar', photo, 'avatar.jpg')
  return [...changes.keys()].length ? changes : null
}

function wordsIn(form: HTMLFormElement): { title: string; description: string } {
  const typed = new FormData(form)
  return { title: (typed.get('title') as string).trim(), description: (typed.get('about') as string).trim() }
}

async function save(
  chat: Chat,
  form: HTMLFormElement,
  given: ReturnType<typeof wordsIn>,
  photo: PhotoChoice,
  saved?: () => void,
): Promise<void> {
  const error = $('.form-error', form)!
  const { title, description } = wordsIn(form)
  error.textContent = title ? '' : 'نام نمی‌تواند خالی باشد'
  if (!title) return
  const body = changesOf(given, title, description, photo)
  if (!body) return closeSheet()
  try {
    const answer = await api<{ chat: Chat }>(`/chats/${chat.id}`, { method: 'PATCH', body, timeout: PHOTO_MS })
    Object.assign(chat, answer.chat)
    const { title, description, avatar } = answer.chat
    app.changeChat(chat.id, { title, description, avatar })
  } catch (failure) {
    error.textContent = wordsOf(failure, 'ذخیره نشد')
    return
  }
  if (form.isConnected) closeSheet()
  toast('ذخیره شد')
  saved?.()
}
