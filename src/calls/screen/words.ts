// What the call screen says: the status before the timer starts, a line that stays and one that passes.
import { write } from './people'
import { appRoot, $ } from '../../core/dom'
import { toast } from '../../core/ui/toast'
import { bridge, Call, inCall, join } from '../call'

const FLASH_MS = 3000

function setCallStatus(text: string): void {
  Call.stText = text
  if (Call.t0) return
  write($('#callStatusText'), text)
  write($('#callBar:not(.ringing) #pipTimer'), text)
}

function stopFlash(): void {
  if (Call.flashTimer) clearTimeout(Call.flashTimer)
  Call.flashTimer = null
}

function showLine(text: string, look = '', onTap?: () => void): void {
  const line = $('#callNote')
  if (!line) return
  line.className = look
  write(line, text)
  line.onclick = onTap ?? null
  line.onkeydown = onTap
    ? ({ key }) => {
        if (key === 'Enter' || key === ' ') onTap()
      }
    : null
  for (const [name, value] of [
    ['role', 'button'],
    ['tabindex', '0'],
  ] as const) {
    if (onTap) line.setAttribute(name, value)
    else line.removeAttribute(name)
  }
}

function setCallNote(text: string, onTap?: () => void): void {
  Call.note = text ? { text, onTap } : null
  stopFlash()
  showNote()
}

function showNote(): void {
  showLine(Call.note?.text ?? '', Call.note?.onTap && 'tap', Call.note?.onTap)
}

/** On a screen that was drawn anew. */
export function showWords(): void {
  if (Call.flashTimer) showLine(Call.flashText, 'flash')
  else showNote()
}

function callFlash(text: string): void {
  if (!callFront()) return toast(text)
  stopFlash()
  Call.flashText = text
  showLine(text, 'flash')
  Call.flashTimer = setTimeout(() => {
    Call.flashTimer = null
    showNote()
  }, FLASH_MS)
}

function callFront(): boolean {
  return !!$('#callUI:not([hidden]):not(.ended)')
}

function syncCallFront(): void {
  const front = callFront()
  document.documentElement.classList.toggle('call-front', front)
  // The keyboard has no way to what lies behind.
  appRoot.inert = front
  bridge('callOverLock', front && inCall())
}

join({ setCallStatus, setCallNote, callFlash, callFront, syncCallFront })
