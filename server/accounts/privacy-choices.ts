// What people chose about their own privacy.
import { table } from '../ground/state'

export type Audience = 'everybody' | 'contacts' | 'nobody'
export const USUAL = {
  phone_visibility: 'contacts',
  last_seen_visibility: 'everybody',
  profile_photo_visibility: 'everybody',
  bio_visibility: 'everybody',
  forward_visibility: 'everybody',
} satisfies Record<string, Audience>
export type Field = keyof typeof USUAL
export type PrivacyChoices = Partial<Record<Field, Audience>>

export const privacy = table('privacy', () => ({
  choices: {} as Record<number, PrivacyChoices>,
  blocks: {} as Record<number, number[]>,
}))
