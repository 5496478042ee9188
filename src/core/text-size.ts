import { deviceMemory } from './device'

export const MSG_FONT_SIZES: readonly number[] = [14, 15, 16, 18]

export function msgFontSize(): number {
  const size = Number(deviceMemory.get('msgFontSize'))
  return MSG_FONT_SIZES.includes(size) ? size : 15
}

export function applyMsgFontSize(pixels: number): void {
  document.documentElement.style.setProperty('--fs-msg', `${pixels}px`)
}
