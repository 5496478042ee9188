// A tool that writes settings: it shows what holds now, and sends only what was changed, laid over what others have changed meanwhile.
import { $ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { ADM_SET_LB } from './setting-words'
import { admLoad } from './frame'
import { overOthers } from './over-others'
import { admChanges, admDiff, admSave, admSaveSettings, readFirst, type ServerSettings } from './save'

export interface SettingsTool<Data> {
  title: string
  read: () => Promise<Data>
  draw: (data: Data) => Markup
  mount?: (panel: HTMLElement, data: Data) => void
  /** What the controls hold, each in the form in which it is sent. */
  values: (data: Data) => ServerSettings
  /** The same out of what the server has: it is read again before a save, and what somebody else has changed there isn't undone unseen. */
  stored?: (data: Data) => ServerSettings
  /** What staff know those values as, where the log has no words for them. */
  names?: Record<string, string>
  /** Where several values make one setting of the server. */
  pack?: (values: ServerSettings) => ServerSettings
  /** Throws `admErr` for what can't be saved; gets what was drawn as well. */
  check?: (drawn: ServerSettings) => void
  /** Asks before a change with consequences; false keeps everything as it is. Gets what holds until then, too. */
  ask?: (changed: ServerSettings, now: ServerSettings) => boolean | Promise<boolean>
  /** What else a saved change brings. */
  saved?: (changed: ServerSettings) => unknown
  ok: string
  reopen: () => unknown
}

export function settingsSheet<Data>({ title, read, draw, mount, values, stored, names, pack, check, ask, saved, ok, reopen }: SettingsTool<Data>): Promise<Data | null> {
  return admLoad(title, read, data => ({
    words: title, body: draw(data), foot: html`<button type="button" class="button main adm-primary">ذخیره</button>`,
    onMount: panel => {
      mount?.(panel, data)
      const drawn = values(data), tried = new Set<string>(), button = $<HTMLButtonElement>('.adm-primary', panel)!, first = stored?.(data), others = first && overOthers(first, { ...ADM_SET_LB, ...names })
      button.onclick = () => void admSave(button, async () => {
        check?.(drawn)
        const changed = admChanges(drawn, values(data), tried)
        // A part that can't be read this time counts as it was.
        const now = first && Object.keys(changed).length ? { ...first, ...stored!(await readFirst(read)) } : drawn, laid = others ? others.lay(changed, now) : changed
        if (ask && !await ask(changed, now)) return false
        for (const key of Object.keys(changed)) tried.add(key)
        if (Object.keys(changed).length) await admSaveSettings(pack ? admDiff(pack(now), pack(laid)) : changed)
        await saved?.(changed)
        return true
      }, { ok })
    },
  }), { reopen })
}
