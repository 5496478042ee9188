// Hands the address book to the server, which finds the members in it. Each kind of device has its own way to it.
import { sendContacts, syncedWords, type Entry } from './contact-upload'
import { iosContactsSheet } from './iphone-contacts'
import { contactsPickerSupported, syncPickedContacts } from './picked-contacts'
import type { Contact } from './types'
import { wordsOf } from '../core/failures'
import { IS_IOS } from '../core/frame/platform'
import { NATIVE, plugin, type PhonePlugins } from '../core/shell'
import { toast } from '../core/ui/toast'

/** `onDone` runs after the server has taken the contacts. */
export async function syncDeviceContacts(onDone?: () => void): Promise<void> {
  if (NATIVE) await syncNativeContacts(onDone)
  else if (contactsPickerSupported()) await syncPickedContacts(onDone)
  else if (IS_IOS) iosContactsSheet(onDone)
  else toast('این مرورگر از خواندن دفترچهٔ مخاطبین پشتیبانی نمی‌کند — با «افزودن با شماره» دوستانت را پیدا کن.')
}

const MOST = 6000

async function syncNativeContacts(onDone?: () => void): Promise<void> {
  const phone = plugin('Contacts')
  if (!phone) return toast('افزونهٔ مخاطبین در دسترس نیست')
  if (!(await allowed(phone))) return toast('برای پیدا کردنِ دوستان، به مخاطبین دسترسی بده')
  toast('در حال خواندنِ مخاطبین…')
  let entries: Entry[]
  try {
    entries = distinct((await phone.getContacts()).contacts)
  } catch (reason) {
    console.warn('[contacts] reading', reason)
    return toast('خواندنِ مخاطبین ناموفق شد')
  }
  if (!entries.length) return toast('مخاطبی با شماره پیدا نشد')

  let taken: number, known: Contact[] | undefined
  try {
    ;({ synced: taken, contacts: known } = await sendContacts(entries.slice(0, MOST)))
  } catch (failure) {
    console.warn('[contacts] sending', failure)
    const words = wordsOf(failure, 'همگام‌سازی ناموفق')
    return words ? toast(`خطا: ${words}`) : undefined
  }
  const members = known?.some(({ user }) => user)
  toast(`${syncedWords(taken, known)}${members ? ' 🎉' : ''}`)
  onDone?.()
}

async function allowed(phone: PhonePlugins['Contacts']): Promise<boolean> {
  const granted = (ask: () => Promise<{ contacts: string }>): Promise<boolean> =>
    ask().then(
      ({ contacts }) => contacts === 'granted',
      () => false,
    )
  return (await granted(() => phone.checkPermission())) || granted(() => phone.requestPermission())
}

/** Messengers on a phone repeat the same numbers many times; each goes once, with its first name. */
function distinct(people: { name: string; phones: string[] }[]): Entry[] {
  const names = new Map<string, string>()
  for (const { name, phones } of people) {
    for (const phone of phones ?? []) {
      const number = phone.replace(/\s/g, '')
      if (number && !names.has(number)) names.set(number, name ?? '')
    }
  }
  console.info(`[contacts] ${people.length} contacts, ${names.size} numbers`)
  return [...names].map(([phone, name]) => ({ name, phone }))
}
