/** What the subsystems offer each other: `app.openChat(id)`. Each adds its own part in its `index.ts`. */
export interface App {}

/**
 * What is called already and nobody offers yet. Whoever offers one needn't change anything here:
 * from then on it is always there, and the lint rule names the callers that still ask.
 */
interface Awaited {}

export const app = {} as App & Partial<Omit<Awaited, keyof App>>

export function offer(part: Partial<App>): void {
  Object.assign(app, part)
}
