/** The drawings that a piece of source code asks for. */
export function iconNames(code: string): string[] {
  const calls = [...code.matchAll(/\b(?:icon|solid)\(([^()]*)\)/g)].flatMap(call => [
    ...call[1]!.matchAll(/'([a-z0-9-]+)'/g),
  ])
  return [...calls, ...code.matchAll(/#i-([a-z0-9-]+)/g)].map(found => found[1]!)
}
