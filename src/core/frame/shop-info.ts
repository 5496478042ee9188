import { api } from '../net/api'

let asked: Promise<unknown> | undefined

/** What the shop says of itself. The announcement and the home ask at the same moment, and share one answer. */
export function shopInfo<T>(): Promise<T> {
  return (asked ??= api('/shop/info').finally(() => { asked = undefined })) as Promise<T>
}
