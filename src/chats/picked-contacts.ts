// The browser's own contact picker, where there is one: the user chooses who is handed over.
import { sendContacts, syncedWords } from './contact-upload'
import { tellFailure } from '../core/failures'
import { toast } from '../core/ui/toast'

interface Picked {
  name?: string[]
  tel?: string[]
}
interface ContactPicker {
  select(fields: ('name' | 'tel')[], options: { multiple: boolean }): Promise<Picked[]>
}

const picker = (): ContactPicker | undefined =>
  (navigator as { contacts?: Partial<ContactPicker> }).contacts?.select
    ? (navigator as unknown as { contacts: ContactPicker }).contacts
    : undefined

export function contactsPickerSupported(): boolean {
  return !!picker()
}

const UNOPENED: Record<string, string> = {
  InvalidStateError: 'انتخابگر مخاطبین از قبل باز است — دوباره امتحان کن',
  SecurityError: 'مرورگر اجازهٔ باز کردن مخاطبین را نداد — یک بار دیگر روی دکمه بزن',
}

export async function syncPickedContacts(onDone?: () => void): Promise<void> {
  let picked: Picked[]
  try {
    picked = await picker()!.select(['name', 'tel'], { multiple: true })
  } catch (failure) {
    const { name } = failure as Error
    return toast(UNOPENED[name] ?? `باز کردن مخاطبین ممکن نشد${name && ` (${name})`}`)
  }
  if (!picked.length) return toast('مخاطبی انتخاب نشد')
  const entries = picked.flatMap(({ name, tel = [] }) => tel.map(phone => ({ name: name?.[0] ?? '', phone })))
  if (!entries.length) return toast('مخاطب‌های انتخابی شماره نداشتند')
  try {
    const { synced, contacts } = await sendContacts(entries)
    toast(syncedWords(synced, contacts))
  } catch (failure) {
    return tellFailure(failure, 'خطا')
  }
  onDone?.()
}
