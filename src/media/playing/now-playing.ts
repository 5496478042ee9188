// The bar of the note or song that plays. It goes with it from chat to chat and to the chat list.
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { outside } from '../../core/i18n/lang'
import { element, html, nodes } from '../../core/markup'
import { S } from '../../core/state'
import { I } from '../../core/ui/icons'
import { playNextNote } from './next-note'
import { nextSpeed, speedLabel, voiceSpeed } from './note-memory'
import { lengthOf, setVoiceSpeed, stopOtherNotes } from './sounding'
import './players.css'

declare module '../../core/state' {
  interface State {
    /** The chat of the note that plays. */
    _npChat?: number | undefined
    _npTitle?: string
  }
}

const VOICE = 'پیام صوتی'
const SONG = 'موسیقی'
/** The seek line counts in thousandths. */
const WHOLE = 1000

/** Redrawn screens drop it from the page; it stays as it is and goes into the next one. */
let bar: HTMLElement | undefined

export function showNowPlaying(id: number, player: HTMLAudioElement): void {
  const message = S.messages.find(one => one.id === id)
  const same = S._npId === id
  if (message) S._npChat = message.chat_id
  else if (!same) S._npChat = S.activeChat?.id
  const title = message ? titleOf(message) : (same && S._npTitle) || VOICE
  Object.assign(S, { _npAudio: player, _npId: id, _npTitle: title })
  bar ??= makeBar()
  $('.np-title', bar)!.textContent = title
  mountNowPlaying()
  updateNowPlaying(id, player)
  tellSystem(title)
}

function titleOf({ type, file_name, sender_id, sender_name }: Message): string {
  if (type === 'file') return file_name || SONG
  const sender = sender_id === S.me?.id ? 'شما' : sender_name
  return sender ? `${VOICE} · ${sender}` : VOICE
}

function play(): void {
  S._npAudio?.play().catch(() => {
    /* the button still offers it */
  })
}

function makeBar(): HTMLElement {
  const made = element(html`
    <div id="nowPlaying" role="region" aria-label="در حال پخش">
      <button class="icon-button np-toggle" aria-label="پخش / توقف"></button>
      <div class="np-body">
        <button class="np-title one-line" dir="auto" translate="yes"></button>
        <input type="range" min="0" max="${WHOLE}" value="0" aria-label="جای پخش" />
      </div>
      <button class="speed" aria-label="سرعتِ پخش">${speedLabel(voiceSpeed())}</button>
      <button class="icon-button np-close" aria-label="بستن">${I.x}</button>
    </div>
  `)
  $('.np-toggle', made)!.onclick = () => (S._npAudio?.paused ? play() : S._npAudio?.pause())
  $('.speed', made)!.onclick = () => setVoiceSpeed(nextSpeed())
  $('.np-close', made)!.onclick = stopChatAudio
  $('.np-title', made)!.onclick = () => {
    if (!S._npId) return
    if (S._npChat && S._npChat !== S.activeChat?.id) void app.openChat(S._npChat, S._npId)
    else void app.jumpToMsg(S._npId)
  }
  $<HTMLInputElement>('input', made)!.oninput = ({ target }) => {
    const player = S._npAudio
    const length = player && lengthOf(player)
    if (!length) return
    player.currentTime = (Number((target as HTMLInputElement).value) / WHOLE) * length
    updateNowPlaying(S._npId!, player)
  }
  return made
}

/** Shows how far it is; nothing for another note than the bar's. */
export function updateNowPlaying(id: number, player: HTMLAudioElement): void {
  if (!bar || S._npId !== id || S._npAudio !== player) return
  const { paused, currentTime, playbackRate } = player
  const length = lengthOf(player)
  const toggle = $('.np-toggle', bar)!
  if (toggle.dataset.paused !== String(paused)) {
    toggle.dataset.paused = String(paused)
    toggle.replaceChildren(nodes(paused ? I.play : I.pause))
  }
  if (length) {
    const line = $<HTMLInputElement>('input', bar)!
    const part = Math.min(1, currentTime / length)
    line.value = String(part * WHOLE)
    line.style.setProperty('--part', `${part * 100}%`)
  }
  const system = navigator.mediaSession as MediaSession | undefined
  if (!system) return
  system.playbackState = paused ? 'paused' : 'playing'
  if (length)
    system.setPositionState?.({
      duration: length,
      position: Math.min(currentTime, length),
      playbackRate: playbackRate || 1,
    })
}

/** Puts the bar where the user is: into the open chat, else above the chat list. Anywhere else nothing plays. */
export function mountNowPlaying(): void {
  if (!bar) return
  const thread = S.activeChat && $('#chatView.open #messages')
  const list = $('#chatList')
  bar.classList.toggle('in-list', !thread)
  if (thread) ($('#pinbar') ?? thread.previousElementSibling)!.after(bar)
  else if (list) list.before(bar)
  else stopChatAudio()
}

export function hideNowPlaying(): void {
  bar?.remove()
  bar = undefined
  S._npAudio = null
  delete S._npId
  const system = navigator.mediaSession as MediaSession | undefined
  if (!system) return
  system.metadata = null
  system.playbackState = 'none'
}

export function stopChatAudio(): void {
  stopOtherNotes()
  hideNowPlaying()
}

/** For the lock screen and the buttons of a headset. */
function tellSystem(title: string): void {
  const system = navigator.mediaSession as MediaSession | undefined
  if (!system) return
  const chat = S.chats.find(({ id }) => id === S._npChat)
  try {
    system.metadata = new MediaMetadata({
      title: outside.words(title),
      artist: chat?.title || 'Vesk',
      artwork: [{ src: '/icons/icon-192.png', sizes: '192x192', type: 'image/png' }],
    })
  } catch {
    /* without a title then */
  }
  const actions: Partial<Record<MediaSessionAction, MediaSessionActionHandler>> = {
    play,
    pause: () => S._npAudio?.pause(),
    stop: stopChatAudio,
    seekto: ({ seekTime }) => {
      if (!S._npAudio || seekTime === undefined) return
      S._npAudio.currentTime = seekTime
      updateNowPlaying(S._npId!, S._npAudio)
    },
    nexttrack: () => {
      const id = S._npId
      S._npAudio?.pause()
      if (id) playNextNote(id)
    },
  }
  for (const [action, handler] of Object.entries(actions)) {
    try {
      system.setActionHandler(action as MediaSessionAction, handler)
    } catch {
      /* a button that this system lacks */
    }
  }
}

/** On a new screen: a note that plays gets its bar there, a paused one is let go. */
export function keepPlayer(): void {
  if (!S._npAudio) return
  if (S._npAudio.paused) stopChatAudio()
  else showNowPlaying(S._npId!, S._npAudio)
}
