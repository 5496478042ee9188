// Records that hold files. A private session of an iPhone stores none, but takes their plain bytes.
import { serverNow } from '../clock'
import { snapGet, type Snapshot } from './copies'
import { ck, namesBelow, offDel, offGet, offPut, type OffStore } from './offline'

interface Plain {
  plain: ArrayBuffer
  name: string
  type: string
}

/** More at once would be too much for a phone's memory. */
const MOST_BYTES = 50 * 1_048_576

/** Answers nothing when it couldn't be kept. */
export async function filesPut(path: string, data: object, store: OffStore = 'files'): Promise<unknown> {
  const place = ck(path)
  const put = (v: object): Promise<unknown> =>
    offPut(store, place, { v, at: serverNow() * 1000 } satisfies Snapshot<object>)
  const kept = await put(data)
  const files = Object.entries(data).filter((part): part is [string, File] => part[1] instanceof Blob)
  if (kept !== null || files.reduce((sum, [, { size }]) => sum + size, 0) > MOST_BYTES) return kept
  try {
    const plain = files.map(
      async ([part, file]) =>
        [part, { plain: await file.arrayBuffer(), name: file.name, type: file.type } satisfies Plain] as const,
    )
    return await put({ ...data, ...Object.fromEntries(await Promise.all(plain)) })
  } catch {
    return null /* the file itself has gone meanwhile */
  }
}

/** What an earlier version has put among the copies is found there, and goes from there. */
export async function filesGet<T extends object>(path: string): Promise<Snapshot<T> | null> {
  const copy = (await offGet<Snapshot<T>>('files', ck(path))) ?? (await snapGet<T>(path))
  for (const [part, value] of Object.entries(copy?.v ?? {}) as [keyof T, Partial<Plain> | null][]) {
    if (value?.plain) copy!.v[part] = new File([value.plain], value.name ?? '', value) as T[keyof T]
  }
  return copy
}

export async function filesDel(path: string): Promise<void> {
  const place = ck(path)
  await Promise.all([offDel('files', place), offDel('kv', place)])
}

/** What the names of the account's files say after this beginning. */
export async function filesBelow(path: string): Promise<string[]> {
  return [...new Set([...(await namesBelow(path, 'files')), ...(await namesBelow(path))])]
}
