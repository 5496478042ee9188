import type { Chat } from '../chats/types'
import type { Message } from '../conversation/types'
import type { AppConfig } from './config'
import type { User } from './state'
import type { Markup } from './markup'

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
  e2eeSetup?(password?: string): Promise<void>
  openKeyWith?(password: string, salt: string): Promise<JsonWebKey | null>
  loadSecretChats?(): Promise<void>
  isSecret?(chatId: number): boolean
  outboxFlush?(): Promise<void>
  outboxAll?(): Promise<{ failed?: unknown; at: number }[]>
  // chats
  connectSocket?(): void
  refreshChats?(): Promise<void>
  refreshContacts?(): Promise<void>
  renderChatsTab?(view: HTMLElement): void
  openUserProfile?(userId: number, chatId?: number | null, user?: User): void
  closeProfileOverlay?(): void
  chatIcon?(chat: Chat): Markup
  showLockScreen?(): void
  updateAvailable?(): boolean
  showUpdateBanner?(forced?: string): void
  watchForUpdates?(): void
  offerUpdateWhenFree?(): void
  syncDeviceContacts?(onSuccess?: () => void): Promise<void>
  contactsPickerSupported?(): boolean
  // conversation: the four ways in which others change the open thread
  appendMsg?(message: Message): void
  removeMsgNode?(id: number): void
  openChat?(id: number, messageId?: number): Promise<void>
  closeChat?(): void
  closeChatSearch?(): boolean
  exitSelect?(): void
  stopChatAudio?(): void
  _composer?: { pickerOpen(): boolean; closePicker(): void } | null
  // composer
  applyUploadMax?(mebibytes: number): void
  resumeUploadJobs?(): Promise<void>
  confirmMedia?(file: File): void
  confirmMediaBatch?(files: File[]): void
  mediaRefused?(chat: Chat): boolean
  clearEdit?(): void
  clearReply?(): void
  readOnReturn?(): void
  _otOpen?: unknown
  videoRec?: { active: boolean; elapsed(): number; cancel(): void }
  voiceRec?: { active: boolean; elapsed(): number; cancel(): void }
  // store
  renderShopHome?(view: HTMLElement): void
  renderShopStore?(view: HTMLElement): void
  renderMyConfigs?(view: HTMLElement): void
  renderWallet?(view: HTMLElement): void
  renderSupport?(view: HTMLElement): void
  renderGuide?(view: HTMLElement): void
  renderDownload?(view: HTMLElement): void
  renderReseller?(view: HTMLElement): void
  offerPendingRenew?(): boolean | void
  checkRewardCelebration?(): boolean | void
  // vpn
  VPN?: { supported: boolean; read(fresh?: boolean): { phase: string } }
  CLIENT_STATE?: { start(): void }
  // calls
  Call?: { status: string }
  inCall?(): boolean
  minimizeCall?(): void
  // services
  SvcStore?: { openOrder(id: number): void }
  // settings
  openProPage?(reason?: string): void
  // admin
  renderAdminTab?(view: HTMLElement): void
  // core's own later parts: installing the app
  showInstallGate?(reason?: string): boolean
  passInstallGate?(callback?: () => void): void
  maybeShowInstallPrompt?(): boolean | void
  applyGateConfig?(config: AppConfig): void
  renderMessages?(options?: { hold?: boolean }): void
  rerenderMsg?(message: Message): void
}

export const app = {} as App

export function offer(part: Partial<App>): void { Object.assign(app, part) }
