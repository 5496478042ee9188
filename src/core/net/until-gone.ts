import { ApiError } from './api'
import { saidNo } from './purchases'

/** Leaves or deletes something. What isn't there any more went with an earlier request whose answer got lost; a filter's own 404 page says nothing about it. */
export async function untilGone<T>(request: Promise<T>): Promise<T | undefined> {
  try {
    return await request
  } catch (failure) {
    if (saidNo(failure) && (failure as ApiError).status === 404) return undefined
    throw failure
  }
}
