/** Servers say null in every field that has no value. To the app it isn't there, and the words of a message without any are empty. */
export function withoutNulls<Told>(told: Told): Told {
  const fields = Object(told) as Record<string, unknown>
  for (const [name, value] of Object.entries(fields))
    if (value === null) fields[name] = name === 'text' ? '' : undefined
    else if (typeof value === 'object') withoutNulls(value)
  return told
}
