// The tools by their names: tiles, rows, alerts and the search open them, wherever they are built.
import { Explained } from '../../core/failures'

/** What the console can open: `openTool('adminUserSheet', user)`. Each folder adds its own in its `index.ts`. */
export interface Tools {}
export type ToolName = keyof Tools

const tools: Partial<Tools> = {}

export function registerTools(named: Partial<Tools>): void {
  Object.assign(tools, named)
}

export function hasTool(name: ToolName): boolean {
  return Object.hasOwn(tools, name)
}

export function openTool<Name extends ToolName>(name: Name, ...given: Parameters<Tools[Name]>): unknown {
  const open = tools[name] as ((...given: Parameters<Tools[Name]>) => unknown) | undefined
  if (!open) throw new Explained('باز نشد')
  return open(...given)
}
