// The server's one clock. Trials move it forward; whatever falls due on the way happens at its own time, before the move is over.
import { control, done } from './api'
import { bodyOf, whole } from './checks'

interface Appointment {
  at: number
  work: () => void
  timer?: NodeJS.Timeout
}

let ahead = 0
const appointments = new Set<Appointment>()

/** Milliseconds. */
export function now(): number {
  return Date.now() + ahead
}
/** Seconds, as records and answers carry them. */
export function seconds(): number {
  return Math.floor(now() / 1000)
}

const formats = new Map<string, Intl.DateTimeFormat>()
/** A moment as it is in Iran. The formats are kept: to make one takes a hundred times as long as to use it. */
export function inIran(ms: number, locale: string, options: Intl.DateTimeFormatOptions): string {
  const name = locale + JSON.stringify(options)
  const format = formats.get(name) ?? new Intl.DateTimeFormat(locale, { timeZone: 'Asia/Tehran', ...options })
  formats.set(name, format)
  return format.format(ms)
}

/** Longer waits than this overflow the platform's timers. */
const LONGEST = 2 ** 31 - 1

function wait(appointment: Appointment): void {
  clearTimeout(appointment.timer)
  appointment.timer = setTimeout(
    () => {
      if (now() < appointment.at) return wait(appointment)
      appointments.delete(appointment)
      appointment.work()
    },
    Math.min(LONGEST, Math.max(0, appointment.at - now())),
  ).unref()
}

/** Does something after that many milliseconds. Nothing is kept over a restart. The answer calls it off. */
export function later(ms: number, work: () => void): () => void {
  const appointment: Appointment = { at: now() + ms, work }
  appointments.add(appointment)
  wait(appointment)
  return () => {
    clearTimeout(appointment.timer)
    appointments.delete(appointment)
  }
}

function moveClock(ms: number): void {
  const goal = ahead + ms
  const next = (): Appointment | undefined => {
    let first: Appointment | undefined
    for (const one of appointments) if (one.at <= Date.now() + goal && !(first && first.at <= one.at)) first = one
    return first
  }
  for (let due = next(); due; due = next()) {
    ahead = Math.max(ahead, due.at - Date.now())
    clearTimeout(due.timer)
    appointments.delete(due)
    due.work()
  }
  ahead = goal
  for (const appointment of appointments) wait(appointment)
}

control.post('/clock', async c => {
  moveClock((await bodyOf(c, { ms: whole() })).ms)
  return done(c)
})
control.get('/clock', c => c.json({ now: now() }))
