import type { PhonePlugins } from '../src/core/shell'

type Person = Awaited<ReturnType<PhonePlugins['Contacts']['getContacts']>>['contacts'][number]

/** Changed in place by tests and trials. */
export const addressBook: Person[] = [
  { name: 'مریم', phones: ['0912 000 0001'] },
  { name: 'رضا', phones: ['+98 912 000 0002', '021 0000 0002'] },
]

export const Contacts: PhonePlugins['Contacts'] = { getContacts: async () => ({ contacts: addressBook }) }
