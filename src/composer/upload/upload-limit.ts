// The largest file that may be sent. The server sets it; both values are read at the moment of sending.
import { faNum } from '../../core/format'

const MIB = 1_048_576
const OTHERWISE = 150
/** What sealing adds to a file. */
const SEAL_BYTES = 16

const textFor = (mebibytes: number): string => `حجم فایل بیش از حد مجاز است — حداکثر ${faNum(mebibytes)} مگابایت`

export let UPLOAD_MAX: number = OTHERWISE * MIB - SEAL_BYTES
export let UPLOAD_TOO_BIG: string = textFor(OTHERWISE)

export function applyUploadMax(mebibytes: number | string): void {
  const most = Math.floor(Number(mebibytes)) || OTHERWISE
  UPLOAD_MAX = most * MIB - SEAL_BYTES
  UPLOAD_TOO_BIG = textFor(most)
}

const EMPTY = 'این فایل خالی است و فرستاده نمی‌شود'

/** Why this file can't be sent at all; null when it can. */
export function fileRefusal({ size }: Blob): string | null {
  return size > UPLOAD_MAX ? UPLOAD_TOO_BIG : size ? null : EMPTY
}
