import { deviceMemory } from '../device'

/** The interface language of this page's life; a change reloads the page. */
export const APP_LANG: string = deviceMemory.get('lang') || 'fa'
