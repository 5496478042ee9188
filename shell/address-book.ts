import type { PhonePlugins } from '../src/core/shell'
import { change, phone } from './phone-state'

type Person = Awaited<ReturnType<PhonePlugins['Contacts']['getContacts']>>['contacts'][number]

/** Changed in place by tests and trials. */
export const addressBook: Person[] = [
  { name: 'مریم', phones: ['0912 000 0001'] },
  { name: 'رضا', phones: ['+98 912 000 0002', '021 0000 0002'] },
]

const permission = (): { contacts: string } => ({ contacts: phone.contacts === 'ask' ? 'prompt' : phone.contacts })

export const Contacts: PhonePlugins['Contacts'] = {
  checkPermission: async () => permission(),
  requestPermission: async () => {
    if (phone.contacts === 'ask') change({ contacts: phone.answer })
    return permission()
  },
  getContacts: async () => {
    if (phone.contacts !== 'granted') throw new Error('The address book is closed to this app')
    return { contacts: addressBook }
  },
}

export const contactControls = {
  /** The person lets the app see the address book, in the system's settings. */
  allowContacts: (): void => change({ contacts: 'granted' }),
}
