// What every route stands on.
import type { HttpBindings } from '@hono/node-server'
import { Hono, type Context } from 'hono'

export interface Web {
  Bindings: HttpBindings
}
/** One request, with the way to answer it. */
export type Asked = Context<Web>

/** Everything under "/api". */
export const api = new Hono<Web>()
/** What has an address of its own beside the pages, such as "/uploads". */
export const site = new Hono<Web>()
/** Everything under "/_control": it exists only for trials and tests. */
export const control = new Hono<Web>()

/** An expected no. The words are Persian and shown to people as they are. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 400,
    readonly more: Record<string, unknown> = {},
  ) {
    super(message)
  }
  get answer(): { error: string } {
    return { error: this.message, ...this.more }
  }
}

/** The answer where the client reads nothing. */
export function done(c: Asked): Response {
  return c.body(null, 204)
}

export function addressOf(c: Asked): string {
  return c.env.incoming.socket.remoteAddress ?? ''
}
