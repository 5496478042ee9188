// The messenger comes right behind the home. Until it is there, this stands at its doors.
import { announce, tellMissed } from './core/announce'
import { app, offer, type App } from './core/app'
import { APP_LINK } from './core/frame/links'
import { late, roomsWaitFor } from './core/late'
import { waysIn } from './core/pure/destinations'
import { MissingFile } from './core/pure/whole-file'

const messenger = late(async () => {
  // What it offers takes the place of what stands below.
  await import('./messenger').catch((reason: unknown) => {
    // The code has loaded but failed to run: this browser can't run it.
    if (!(reason instanceof MissingFile)) dispatchEvent(new Event('vesk:broken'))
    throw reason
  })
  tellMissed()
  return app as App
})
roomsWaitFor(messenger)

export const bringMessenger = messenger.bring
/** A notice, a link or the installed app's shortcut leads to a chat. */
export const leadsToMessenger = (): boolean =>
  APP_LINK.test(location.hash) || /[?&]go=chat\b/.test(location.search) || waysIn(location.search).length > 0

/** What begins by itself waits until it is there, and brings nothing: on a first visit the line belongs to the home. */
const later = (...names: (keyof App)[]): Partial<App> =>
  Object.fromEntries(
    names.map(name => [
      name,
      async (...given: unknown[]) => {
        await messenger.arrival
        return (app[name] as (...given: unknown[]) => unknown)(...given)
      },
    ]),
  )
/** What somebody has tapped brings it. */
const tapped = (...names: ('authSheet' | 'requireAuth' | 'accountsSheet' | 'openChat')[]): Partial<App> =>
  Object.fromEntries(names.map(name => [name, messenger.task(name)]))
const nothing = (): void => {
  /* there is nothing of the kind yet */
}

const doors = {
  /** Whoever needs more of it than one task waits for it. */
  messenger: (): Promise<unknown> => messenger.bring(),
}
type Offered = typeof doors
declare module './core/app' {
  interface App extends Offered {}
}
offer({
  ...doors,
  ...later(
    'connectSocket',
    'loadSecretChats',
    'e2eeSetup',
    'forgetAccount',
    'removeCopies',
    'refreshContacts',
    'refreshChats',
    'freshenChats',
    'chatsKnown',
    'resumeUploadJobs',
    'applyUploadMax',
    'formWithoutTraces',
  ),
  ...tapped('authSheet', 'requireAuth', 'accountsSheet', 'openChat'),
  outboxAll: async () => [],
  outboxFlush: async () => {
    /* its first connection does it */
  },
  stopChatAudio: nothing,
  readOnReturn: nothing,
  renderChatsTab: nothing,
  updateChatStatus: nothing,
  voiceRec: { active: false } as App['voiceRec'],
  videoRec: { active: false } as App['videoRec'],
  isNoteUnkept: () => false,
  _uploads: new Map(),
})

announce({
  sections: { chats: { draw: view => messenger.into(view, () => app.switchTab('chat')), anyArea: true } },
})
