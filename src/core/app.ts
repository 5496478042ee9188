/** What the subsystems offer each other: `app.openChat(id)`. Each adds its own part in its `index.ts`. */
export interface App {}

export const app = {} as App

export function offer(part: Partial<App>): void {
  Object.assign(app, part)
}
