import { announcedNamed } from '../core/announce'
import { app } from '../core/app'
import { switchTab } from '../core/frame/dock'
import { S } from '../core/state'
import { closeSheet } from '../core/ui/sheet'

/** To the section that a notification speaks of, from wherever the person is. Who is there already keeps what they were doing. */
export function openSection(name: string): void {
  if (!announcedNamed('sections', name)?.linked || (S.tab === name && !S.activeChat)) return
  closeSheet()
  if (S.activeChat) app.closeChat()
  switchTab(name)
}
