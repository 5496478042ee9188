import { store } from '../device'

/** The interface language of this page's life; a change reloads the page. */
export const APP_LANG: string = store.get('lang') || 'fa'
