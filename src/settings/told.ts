import { tellFailure } from '../core/failures'

/** What was asked for; nothing when that failed and people were told why. */
export async function orToast<T>(request: Promise<T>): Promise<T | undefined> {
  try {
    return await request
  } catch (failure) {
    tellFailure(failure)
    return undefined
  }
}
