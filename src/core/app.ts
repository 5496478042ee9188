import type { Chat, RealtimeLink } from '../chats/types'
import type { Message } from '../conversation/types'
import type { AppConfig } from './config'
import type { User } from './state'

/**
 * What the subsystems offer each other: `app.openChat(id)`.
 * Below stands what core calls and nobody offers yet, so each has a question mark;
 * whoever builds it takes its line away (the compiler insists).
 */
export interface App {
  // core itself, where an import would lead in a circle
  switchTab?(tab: string): void
  // accounts
  /** The way back to a forgotten password. */
  renderAuth?(screen: 'forgot'): void
  pwHelpPending?(): { username: string } | null
  pwHelpForget?(): void
  pwHelpCheck?(): Promise<void>
  /** Reads whether the account has a recovery code. */
  rcRefresh?(): Promise<void>
  recoveryCodeSheet?(): void
  maybeAskRecoveryCode?(): unknown
  loadSecretChats?(tries?: number): Promise<unknown>
  SECRET?: {
    supported: boolean
    encrypt(chatId: number, peerPub: string | undefined, text: string): Promise<string>
    decrypt(chatId: number, peerPub: string | undefined, body: string): Promise<string | null>
    burnKeys(chatId: number): Promise<boolean>
  }
  acceptSecretChat?(chatId: number): Promise<void>
  rejectSecretChat?(chatId: number): Promise<void>
  startSecretChat?(peerId: number): Promise<void>
  secretTtlSheet?(chatId: number): void
  secretVerifySheet?(chatId: number): unknown
  // chats
  openUserProfile?(userId: number, chatId?: number | null, user?: User): void
  openChatProfile?(chatId: number): void
  closeProfileOverlay?(): void
  accountsSheet?(onPhotoChange?: () => void): unknown
  wallpaperSheet?(): void
  applyWallpaper?(): void
  showLockScreen?(): void
  updateAvailable?(): boolean
  showUpdateBanner?(forced?: string): void
  watchForUpdates?(): void
  offerUpdateWhenFree?(): void
  // conversation
  stickerInfoSheet?(messageId: number): void
  isGifMsg?(message: Message): boolean
  saveGifFromMsg?(message: Message): Promise<void>
  // composer
  loadScheduledBar?(chat: Chat): Promise<void>
  createPollSheet?(chat: Chat): void
  scheduleSheet?(chat: Chat, words: string): void
  selfDestructSheet?(chat: Chat, words: string): void
  sendLocation?(chat: Chat): void
  sendContactCard?(chat: Chat): void
  // store
  renderSupport?(view: HTMLElement): void
  renderDownload?(view: HTMLElement): void
  renderReseller?(view: HTMLElement): void
  clientAppsSheet?(): unknown
  resellerRequestSheet?(): void
  referralSheet?(): unknown
  // calls
  startCall?(userId: number, peer: { id: number; name: string; avatar?: string }, video: boolean): void
  Call?: { status: string; note?: { text: string } | null }
  CALL_NET_NOTE?: string
  setCallNote?(text: string): void
  /** Takes up the call events of a new link. */
  listenForCalls?(link: RealtimeLink): void
  resumeCall?(): void
  callFront?(): boolean
  inCall?(): boolean
  minimizeCall?(): void
  // services
  /** Draws the store's shelf of services into `storeBody`. */
  renderStoreServices?(): void
  SvcStore?: { openOrder(id: number): void; onSocket?(order: object): void }
  // stories
  loadStoriesBar?(): Promise<void>
  storyHookSocket?(): void
  // settings
  /** Explains the paid tier where its limit was met. */
  proLimitNudge?(limit: 'media'): void
  proOnNotice?(notice: object): void
  openProPage?(reason?: string): void
  /** Where this connection comes from. */
  proWhere?(): Promise<'ir' | 'abroad'>
  // admin
  renderAdminTab?(view: HTMLElement): void
  adminAlertsSheet?(kind: string): void
  updateAdminBadge?(): void
  refreshAdminNeed?(): Promise<void>
  // core's own later parts: installing the app
  showInstallGate?(reason?: string): boolean
  passInstallGate?(callback?: () => void): void
  maybeShowInstallPrompt?(): boolean | void
  applyGateConfig?(config: AppConfig): void
}

export const app = {} as App

export function offer(part: Partial<App>): void { Object.assign(app, part) }
