import { app } from '../app'
import { deviceMemory } from '../device'
import { $ } from '../dom'
import { element, html } from '../markup'
import { NATIVE } from '../shell'
import { S } from '../state'
import { I } from '../ui/icons'
import './gates.css'
import { IS_IOS } from './platform'
import { flowItem, flowNum, flowOn } from './startup-cards'

const DAY = 86_400_000
let retry: ReturnType<typeof setTimeout> | undefined

/** Offers to find friends through the address book, every few days until that has worked once. */
export function maybeAskContacts(): void {
  clearTimeout(retry)
  if (S.guest || !app.syncDeviceContacts || !flowOn('contacts')) return
  if (!NATIVE && !IS_IOS && !app.contactsPickerSupported()) return
  if (deviceMemory.get('contacts_synced') || Date.now() < (Number(deviceMemory.get('contacts_prompt_next')) || 0))
    return
  // In a chat it would lie on the field.
  if (S.activeChat || $('.notif-ask, .upd-modal, .sheet-overlay')) {
    retry = setTimeout(maybeAskContacts, 12_000)
    return
  }
  deviceMemory.set('contacts_prompt_next', String(Date.now() + flowNum(flowItem('contacts').days, 1, 90, 4) * DAY))
  showCard()
}

function showCard(): void {
  const card = element(html`
    <div class="notif-ask" role="dialog" aria-labelledby="contactsAskTitle">
      <span class="mark-box">${I.profile}</span>
      <h2 id="contactsAskTitle">دوستانت را پیدا کن</h2>
      <p>
        با همگام‌سازیِ مخاطبین، دوستان و خانواده‌ای که در پیام‌رسان عضو هستند خودکار در گفتگوها می‌آیند تا راحت چت و تماس
        بگیری.
      </p>
      <button class="button main wide" data-sync>${I.profile}همگام‌سازیِ مخاطبین</button>
      <button class="button bare wide" data-later>بعداً</button>
    </div>
  `)
  $('[data-sync]', card)!.onclick = () => {
    card.remove()
    void app.syncDeviceContacts(() => {
      deviceMemory.set('contacts_synced', '1')
      void app.refreshContacts()
    })
  }
  $('[data-later]', card)!.onclick = () => card.remove()
  document.body.append(card)
}
