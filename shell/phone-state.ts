// What a real phone keeps by itself: it outlives the page, reloads included.

export interface WaitingShare {
  files: { path: string; name: string; mime: string }[]
  text: string
  subject: string
  skipped: number
}

interface PhoneState {
  notifications: 'ask' | 'granted' | 'denied'
  contacts: 'ask' | 'granted' | 'denied'
  /** What the person answers when the system asks. */
  answer: 'granted' | 'denied'
  pushToken: string
  /** The notices on its screen. */
  shown: { id: string; data: Record<string, string | number> }[]
  link: string
  share: WaitingShare | null
}

const KEY = 'shell-sim'
const stored = (): Partial<PhoneState> => JSON.parse(localStorage.getItem(KEY) ?? '{}') as Partial<PhoneState>

export const phone: Readonly<PhoneState> = {
  notifications: 'ask',
  contacts: 'ask',
  answer: 'granted',
  pushToken: '',
  shown: [],
  link: '',
  share: null,
  ...stored(),
}

export function change(values: Partial<PhoneState>): void {
  Object.assign(phone, values)
  localStorage.setItem(KEY, JSON.stringify(phone))
}
