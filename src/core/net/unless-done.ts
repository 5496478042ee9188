/**
 * For what can't be done twice. Over a line that breaks browsers send a request once more by themselves, and what the page hears is the
 * answer to the second one: so "no" may mean that it is done, just as silence may. Then `look` finds out, and gives what the answer would have.
 */
export async function unlessDone<Answer>(
  request: Promise<Answer>,
  look: () => Promise<Answer | false | undefined>,
): Promise<Answer> {
  try {
    return await request
  } catch (failure) {
    const done = await look().catch(() => undefined /* the first reason counts */)
    if (!done) throw failure
    return done
  }
}
