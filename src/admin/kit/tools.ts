// The tools by their names: tiles, rows, alerts and the search open them, wherever they are built.
import { Explained } from '../../core/failures'

type Opener = (...given: never[]) => unknown
const openers: Record<string, Opener> = {}

/** Each group of tools names its own, once, when the console loads. */
export function registerTools(named: Record<string, Opener>): void {
  Object.assign(openers, named)
}

export function hasTool(name: string): boolean {
  return Object.hasOwn(openers, name)
}

export function openTool(name: string, ...given: unknown[]): unknown {
  if (!hasTool(name)) throw new Explained('باز نشد')
  return (openers[name] as (...given: unknown[]) => unknown)(...given)
}
