import type { Message } from '../../conversation/types'

const GIF = /\.gif$/i

/** An animated picture that can be kept; one to be seen once can't. */
export function isGifMsg({ type, view_ttl, _cipherFile, file_path = '', file_name = '' }: Message): boolean {
  return type === 'image' && !view_ttl && (GIF.test(_cipherFile ?? file_path) || GIF.test(file_name))
}
