import { deviceMemory } from '../device'

/** The interface language of this page's life; a change reloads the page. */
export const APP_LANG: string = deviceMemory.get('lang') || 'fa'

/** Words that leave the page, such as a system notice's, or stand where people's words do; all others are translated on the page. */
export const outside = {
  words: (text: string): string => text,
  /** For what people and chats are called: the app itself has named a few. */
  name: (text: string): string => text,
}
