import { announcedNamed } from '../core/announce'
import { app } from '../core/app'
import { switchTab } from '../core/frame/dock'
import { uncover } from '../core/frame/uncover'
import { S } from '../core/state'

/** To the section that a notification speaks of, from wherever the person is. Who is there already keeps what they were doing. */
export async function openSection(name: string): Promise<void> {
  if (!announcedNamed('sections', name)?.linked || (S.tab === name && !S.activeChat)) return
  await uncover(() => {
    if (S.activeChat) app.closeChat()
    switchTab(name)
  })
}
