// A tool that writes settings: it shows what holds now, and sends only what was changed.
import { $ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { admLoad } from './frame'
import { admDiff, admSave, admSaveSettings, type ServerSettings } from './save'

export interface SettingsTool<Data> {
  title: string
  read: () => Promise<Data>
  draw: (data: Data) => Markup
  mount?: (panel: HTMLElement, data: Data) => void
  /** What the controls hold, each in the form in which it is sent. */
  values: (data: Data) => ServerSettings
  /** Throws `admErr` for what can't be saved; gets what was drawn as well. */
  check?: (drawn: ServerSettings) => void
  /** Asks before a change with consequences; false keeps everything as it is. */
  ask?: (changed: ServerSettings) => boolean | Promise<boolean>
  /** What else a saved change brings. */
  saved?: (changed: ServerSettings) => unknown
  ok: string
  reopen: () => unknown
}

export function settingsSheet<Data>({ title, read, draw, mount, values, check, ask, saved, ok, reopen }: SettingsTool<Data>): Promise<Data | null> {
  return admLoad(title, read, data => ({
    body: draw(data), foot: html`<button type="button" class="button main adm-primary">ذخیره</button>`,
    onMount: panel => {
      mount?.(panel, data)
      const drawn = values(data), button = $<HTMLButtonElement>('.adm-primary', panel)!
      button.onclick = () => void admSave(button, async () => {
        check?.(drawn)
        const changed = admDiff(drawn, values(data))
        if (ask && !await ask(changed)) return false
        if (Object.keys(changed).length) await admSaveSettings(changed)
        await saved?.(changed)
        return true
      }, { ok })
    },
  }), { reopen })
}
