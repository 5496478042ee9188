/** Every file that a first visit stores, as the build lists them; the page itself is "/". */
declare const __PRECACHE__: string[]
/** Changes whenever any built file does. */
declare const __BUILD__: string
