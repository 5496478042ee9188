import { swr } from '../core/net/copies'

/**
 * Draws a page from its device copy at once, and again when the server says something else.
 * True when the server answered, false when there was only the copy; throws when there was neither.
 */
export async function cachedPaint<T>(
  path: string,
  paint: (data: T, from: { stale: boolean; at: number }) => void,
): Promise<boolean> {
  let answered = false
  let painted: string | undefined
  await swr<T>(path, (data, from) => {
    answered ||= !from.stale
    const text = JSON.stringify(data)
    if (text === painted) return
    paint(data, from)
    painted = text
  })
  return answered
}
