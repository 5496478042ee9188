// Who sees the stories for close friends. What is saved takes the stored list's place, so nothing is saved before that has come.
import type { User } from '../../core/state'
import { fillFrom, saveSheet } from './sheets'
import { SV_IC } from '../icons'
import { join } from '../steps'
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { knownPeople } from '../../core/known-people'
import { fill, html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { snapPut } from '../../core/net/copies'
import { normSearch } from '../../core/text'
import { avatarHtml } from '../../core/ui/avatar'
import { I } from '../../core/ui/icons'

interface Candidate {
  id: number
  name: string
  avatar: string
}
type Person = Pick<User, 'id' | 'display_name' | 'username' | 'avatar'>

/** Everybody once, under the first name that is found: that of their chat, in the address book, on the stored list. */
function candidates(friends: readonly Person[]): Candidate[] {
  const of = ({ id, display_name, username, avatar }: Person): Candidate => ({
    id,
    name: display_name || username || '',
    avatar: avatar ?? '',
  })
  const found = new Map<number, Candidate>()
  for (const one of [...knownPeople(), ...friends].map(of)) if (!found.has(one.id)) found.set(one.id, one)
  return [...found.values()].sort((one, other) => one.name.localeCompare(other.name, 'fa'))
}

function row({ id, name, avatar }: Candidate, chosen: boolean): Markup {
  return html`
    <button type="button" class="row" role="checkbox" aria-checked="${String(chosen)}" data-id="${id}">
      ${avatarHtml({ title: name, avatar })}
      <span class="row-body"><bdi class="row-title one-line">${name}</bdi></span>
      <span class="star-tick">${SV_IC.star}</span>
    </button>
  `
}

function closeFriendsSheet(onDone?: (people: number) => void): Promise<void> {
  const chosen = new Set<number>()
  const touched = new Set<number>()
  const { form, submit } = saveSheet({
    title: html`
      <span class="star-disc">${SV_IC.star}</span>
      دوستانِ نزدیک
    `,
    note: 'استوری‌ای که برای «دوستانِ نزدیک» بگذاری را فقط همین‌ها می‌بینند — با حلقهٔ سبز. کسی باخبر نمی‌شود که در فهرستت هست یا نیست.',
    // Without a form of its own, Enter in the search saves nothing.
    body: html`
      <label class="search">
        ${I.search}
        <input type="search" form="" placeholder="جستجو…" />
      </label>
      <div class="sheet-rows friend-rows"></div>
    `,
    button: 'ذخیره',
    save: async () => {
      // Whoever wasn't touched here may have been taken off the list on another device since, or put on it.
      const { users = [] } = await api<{ users?: Person[] }>('/stories/close-friends')
      const others = users.map(({ id }) => id).filter(id => !touched.has(id))
      const ids = [...others, ...[...chosen].filter(id => touched.has(id))]
      await api('/stories/close-friends', { method: 'POST', body: { ids } })
      void snapPut('/stories/close-friends', { users: ids })
      onDone?.(ids.length)
      return 'دوستانِ نزدیک ذخیره شد ✅'
    },
  })
  submit.disabled = true
  const rows = $('.friend-rows', form)!
  const search = $<HTMLInputElement>('input', form)!
  return fillFrom<{ users?: Person[] }>(rows, '/stories/close-friends', ({ users = [] }) => {
    const people = candidates(users)
    const count = (): void => {
      submit.textContent = `ذخیره (${faNum(chosen.size)} نفر)`
    }
    const draw = (): void => {
      const sought = normSearch(search.value.trim())
      const shown = people.filter(({ name }) => normSearch(name).includes(sought))
      fill(
        rows,
        shown.length
          ? html`
              ${shown.map(person => row(person, chosen.has(person.id)))}
            `
          : html`
              <p class="story-none">کسی پیدا نشد</p>
            `,
      )
    }
    for (const { id } of users) chosen.add(id)
    rows.onclick = ({ target }) => {
      const tapped = (target as Element).closest<HTMLElement>('[data-id]')
      const id = Number(tapped?.dataset.id)
      if (!tapped || submit.matches('.is-busy')) return
      touched.add(id)
      if (!chosen.delete(id)) chosen.add(id)
      tapped.setAttribute('aria-checked', String(chosen.has(id)))
      count()
    }
    search.oninput = draw
    submit.disabled = false
    count()
    draw()
  })
}

join({ closeFriendsSheet })
