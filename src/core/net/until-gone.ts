import { ApiError } from './api'

/** Leaves or deletes something. What isn't there any more went with an earlier request whose answer got lost. */
export async function untilGone<T>(request: Promise<T>): Promise<T | undefined> {
  try { return await request } catch (failure) {
    if (failure instanceof ApiError && failure.status === 404) return undefined
    throw failure
  }
}
