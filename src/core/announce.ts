// What a subsystem brings to the frame. It says so in its own `index.ts`, so nothing in core is edited for a new screen.
import type { Chat, RealtimeLink } from '../chats/types'
import type { AppConfig } from './config'

export interface Section {
  draw(view: HTMLElement): unknown
  /** Opened from either area, it leaves the area as it is. */
  anyArea?: true
  /** Its name in the administrator's maintenance list, and on the notice. */
  maintained?: readonly [key: string, label: string]
  /** The address may open it, as the installed app's shortcuts do: `/?go=store`. */
  linked?: true
}

/** Where a layer lies, from the uppermost down: Back and Escape close them in this order. */
export const PLACES = ['question', 'call', 'cover', 'sheet', 'menu', 'viewer', 'work', 'page', 'chat'] as const

export interface Layer {
  place: (typeof PLACES)[number]
  /** Closes the layer and answers true, or answers false when it isn't there. */
  close(): boolean
  /** For one that may fill the screen. */
  isOpen?(): boolean
  /** Can be closed while a gate covers the screen, or even above the app lock. Others are out of reach then. */
  reach?: 'gate' | 'lock'
}

export interface Announcement {
  /** By their keys, as `switchTab` takes them. */
  sections?: Record<string, Section>
  layers?: readonly Layer[]
  /** What opens where a notification or the address leads; `destinations.ts` of the same folder names them. */
  destinations?: Record<string, (value: never) => unknown>
  /** Answers to events of the realtime link. */
  events?: Record<string, (payload: never) => unknown>
  /** Loads what has its place on a first screen: it comes before all that is `late`. */
  soon?: () => Promise<unknown>
  /** Loads what the first screen does without. */
  late?: () => Promise<unknown>
  /** Once a page: the server's settings are known, and the app comes up, or a gate before it. */
  onBoot?: () => unknown
  /** Each start of the app on this page, before anything is drawn. */
  onStart?: () => unknown
  /** The server's settings, each time they are read anew under the running app. */
  onConfig?: (config: AppConfig) => unknown
  /** Each new realtime link, before it has connected. */
  onLink?: (link: RealtimeLink) => unknown
  /** A section has been drawn. */
  onSection?: (tab: string, view: HTMLElement) => unknown
  /** A chat has opened, and its frame stands. */
  onChat?: (chat: Chat) => unknown
  /** How much of what the account has sent off or changed the server doesn't have yet: signing out loses it. */
  unsent?: () => number | Promise<number>
}

const announced: Announcement[] = []

export function announce(part: Announcement): void {
  announced.push(part)
}

/** What all subsystems have announced of one kind, in their order. */
export function announcedAs<Kind extends keyof Announcement>(kind: Kind): NonNullable<Announcement[Kind]>[] {
  return announced.map(part => part[kind]).filter(one => one !== undefined) as NonNullable<Announcement[Kind]>[]
}

/** What was announced under a name, such as a section's key. */
export function announcedNamed<Kind extends 'sections' | 'destinations'>(
  kind: Kind,
  name: string,
): NonNullable<Announcement[Kind]>[string] | undefined {
  const named: object = Object.assign({}, ...announcedAs(kind))
  return Object.hasOwn(named, name)
    ? ((named as NonNullable<Announcement[Kind]>)[name] as NonNullable<Announcement[Kind]>[string])
    : undefined
}

/** What would be lost or left lying if this account weren't the one in use any more. */
export async function countUnsent(): Promise<number> {
  const counts = await Promise.all(announcedAs('unsent').map(async count => count()))
  return counts.reduce((sum, count) => sum + count, 0)
}

type Moment = 'onBoot' | 'onStart' | 'onConfig' | 'onLink' | 'onSection' | 'onChat'

/** The latest news of each moment, and how many had announced something by then. */
const told = new Map<Moment, { news: unknown[]; heard: number }>()

/** Tells everybody who asked for this moment; a failure of one of them stops nobody else. */
export function tell<Kind extends Moment>(moment: Kind, ...news: Parameters<NonNullable<Announcement[Kind]>>): void {
  told.set(moment, { news, heard: 0 })
  tellMissed(moment)
}

/** Who has come after a moment hears of it now. */
export function tellMissed(...moments: Moment[]): void {
  for (const moment of moments.length ? moments : told.keys()) {
    const { news, heard } = told.get(moment)!
    told.set(moment, { news, heard: announced.length })
    for (const part of announced.slice(heard)) {
      const answer = part[moment] as ((...news: unknown[]) => unknown) | undefined
      void (async () => {
        await answer?.(...news)
      })().catch(reason => console.error(`[${moment}]`, reason))
    }
  }
}

/** For tests: nobody has announced anything. */
export function forgetAnnounced(): void {
  announced.length = 0
  told.clear()
}
