// Copies that hold files. A private session of an iPhone stores none, but takes their plain bytes.
import { snapGet, snapPut, type Snapshot } from './copies'

interface Plain {
  plain: ArrayBuffer
  name: string
  type: string
}

/** More at once would be too much for a phone's memory. */
const MOST_BYTES = 50 * 1_048_576

/** Answers nothing when it couldn't be kept. */
export async function filesPut(path: string, data: object): Promise<unknown> {
  const kept = await snapPut(path, data)
  const files = Object.entries(data).filter((part): part is [string, File] => part[1] instanceof Blob)
  if (kept !== null || files.reduce((sum, [, { size }]) => sum + size, 0) > MOST_BYTES) return kept
  try {
    const plain = files.map(
      async ([part, file]) =>
        [part, { plain: await file.arrayBuffer(), name: file.name, type: file.type } satisfies Plain] as const,
    )
    return await snapPut(path, { ...data, ...Object.fromEntries(await Promise.all(plain)) })
  } catch {
    return null /* the file itself has gone meanwhile */
  }
}

export async function filesGet<T extends object>(path: string): Promise<Snapshot<T> | null> {
  const copy = await snapGet<T>(path)
  for (const [part, value] of Object.entries(copy?.v ?? {}) as [keyof T, Partial<Plain> | null][]) {
    if (value?.plain) copy!.v[part] = new File([value.plain], value.name ?? '', value) as T[keyof T]
  }
  return copy
}
