import type { Message } from '../conversation/types'
import type { User } from './state'

/** What the subsystems offer each other: `app.openChat(id)`. Each adds its own part in its `index.ts`. */
export interface App {}

/**
 * What is called already and nobody offers yet. Whoever offers one needn't change anything here:
 * from then on it is always there, and the lint rule names the callers that still ask.
 */
interface Awaited {
  // who one talks to
  openUserProfile(userId: number, chatId?: number | null, user?: User): void
  openChatProfile(chatId: number): void
  closeProfileOverlay(): void
  accountsSheet(onPhotoChange?: () => void): unknown
  wallpaperSheet(): void
  // secret chats
  SECRET: {
    supported: boolean
    encrypt(chatId: number, peerPub: string | undefined, text: string): Promise<string>
    decrypt(chatId: number, peerPub: string | undefined, body: string): Promise<string | null>
    burnKeys(chatId: number): Promise<boolean>
  }
  loadSecretChats(tries?: number): Promise<unknown>
  startSecretChat(peerId: number): Promise<void>
  acceptSecretChat(chatId: number): Promise<void>
  rejectSecretChat(chatId: number): Promise<void>
  secretTtlSheet(chatId: number): void
  secretVerifySheet(chatId: number): unknown
  // the way back for a forgotten password
  renderAuth(screen: 'forgot'): void
  pwHelpPending(): { username: string } | null
  pwHelpForget(): void
  rcRefresh(): Promise<void>
  recoveryCodeSheet(): void
  maybeAskRecoveryCode(): unknown
  // calls
  startCall(userId: number, peer: { id: number; name: string; avatar?: string }, video: boolean): void
  inCall(): boolean
  /** The call screen is in front. */
  callFront(): boolean
  // what a newer build, or an old one, asks for
  showUpdateBanner(forced?: string): void
  showInstallGate(reason?: string): boolean
  passInstallGate(callback?: () => void): void
  // stickers and animated pictures
  stickerInfoSheet(messageId: number): void
  isGifMsg(message: Message): boolean
  saveGifFromMsg(message: Message): Promise<void>
  // more of the shop
  clientAppsSheet(): unknown
  resellerRequestSheet(): void
  referralSheet(): unknown
  renderStoreServices(): void
  SvcStore: { openOrder(id: number): void }
  adminAlertsSheet(kind: string): void
  /** Explains the paid tier where its limit was met. */
  proLimitNudge(limit: 'media'): void
  /** Where this connection comes from. */
  proWhere(): Promise<'ir' | 'abroad'>
}

export const app = {} as App & Partial<Omit<Awaited, keyof App>>

export function offer(part: Partial<App>): void { Object.assign(app, part) }
