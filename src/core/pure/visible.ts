/** A name may consist of letters that nobody sees; a row of such a one would have none. */
export const isVisible = (name = ''): boolean => /[^\s\p{C}\p{DI}\u2800]/u.test(name)
