// @vitest-environment node
// A server that is killed in the middle of its work: what it has confirmed must be there when it comes back.
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { OwnServer } from '../../tests/helpers/server'
import { Someone, sealed } from '../chats/chat.fixture'
import type { Message } from '../../src/conversation/types'
import { here } from './here'
import { ask } from './trial'

/**
 * This test kills and restarts its server, so it starts one for itself and ends it when done.
 */
let server: OwnServer
beforeAll(async () => {
  server = await OwnServer.start('public')
  // Points the shared `here` at this server's port before the test sends its first request.
  here.port = server.port
}, 60_000)
afterAll(() => server.end())

/**
 * Each account's starting balance, given as the signup bonus. It is large so that the buyers can
 * go on ordering through all four rounds, and it is the fixed point from which the final balance
 * is worked out.
 */
const MONEY = 1_000_000_000

/**
 * Just the part of the server's records that the checks below read. Messages and people are keyed
 * by id and looked up directly; services come as a list and are filtered by owner.
 */
interface Records {
  messages: Record<number, Message>
  services: { list: { user_id: number; note: string }[] }
  accounts: { people: Record<number, { wallet_balance: number }> }
}

// Four rounds of the same thing: load the server, kill it, start it again and compare its records
// with what clients were told. `known` and `bought` grow through all the rounds, so whatever was
// confirmed in round 1 is checked again after each later kill.
test('killed under load, it loses no message and no purchase that anybody knows of, and takes no money for nothing', async () => {
  // Must come before the accounts are made, since the balance check at the end counts on the
  // writer having started with `MONEY`. The message limit is raised so far that it doesn't slow
  // the writers down.
  await ask('POST /_control/settings', {
    body: { messages_per_10_seconds: 1_000_000, signup_bonus: MONEY, receipt_autoapprove: false },
  })
  let [writer, reader] = await Promise.all([Someone.called('writer'), Someone.called('reader')])
  const chat = await writer.chatWith(reader)
  const plan = (await writer.ask<{ plans: { id: number; price: number }[] }>('GET /plans')).plans[0]!
  // Ids of messages that somebody has heard of, whether the sender through the acknowledgement or
  // the reader through `message:new`. As a set it takes the same id from both sides without harm.
  const known = new Set<number>()
  // Notes of the orders that were answered with 200. An order whose answer was lost in the kill
  // isn't in here, though its service may well exist.
  const bought = new Set<string>()
  for (let round = 1; round <= 4; round++) {
    // Declared inside the loop, so each round has its own flag, and loops started in one round
    // can't be set going again by the next.
    let up = true
    // Set anew each round, because `reader` is replaced by the result of `reconnected()` at the
    // end of the last one. It catches messages that reached the reader although the sender's
    // acknowledgement was lost; those mustn't vanish either.
    reader.link.on('message:new', ({ message }: { message: Message }) => {
      known.add(message.id)
    })
    // Sends one message after another, waiting for each acknowledgement, so a single writer has at
    // most one message under way. An answer without a `message` makes the `!` line throw, which
    // ends this writer.
    const write = async (): Promise<void> => {
      while (up) {
        const { message } = await writer.emit('message:send', {
          chat_id: chat,
          type: 'text',
          ...sealed('سلام', writer, reader),
        })
        known.add(message!.id)
      }
    }
    const buy = async (buyer: number): Promise<void> => {
      for (let count = 1; up; count++) {
        // Unique over rounds, buyers and orders: the seventh order of buyer 1 in round 2 is
        // `2-1-7`, with the key `crash-2-1-7`. The note goes out as `custom_name` and is what the
        // bought service is recognised by later; a fresh key marks each order as a new one and not
        // a repeat.
        const note = `${round}-${buyer}-${count}`
        const { status } = await writer.ask('POST /orders', {
          plan_id: plan.id,
          custom_name: note,
          order_key: `crash-${note}`,
        })
        // Only a 200 counts as a confirmed purchase. After any other answer the loop goes on with
        // the next number.
        if (status === 200) bought.add(note)
      }
    }
    const before = known.size
    // Five writers and two buyers work at once, so that the kill meets messages and purchases side
    // by side. The `catch` is attached right away: requests break off when the server dies, and
    // without it they would be unhandled rejections that fail the run.
    const work = [write(), write(), write(), write(), write(), buy(1), buy(2)].map(work =>
      work.catch(() => {
        /* the server is gone */
      }),
    )
    // Waits until the load is really flowing before the kill. With 35 ids known at the start of a
    // round, it goes on at 56 or more; if that isn't reached within a minute, the test fails.
    await expect.poll(() => known.size, { timeout: 60_000 }).toBeGreaterThan(before + 20)
    // Up to 200 ms of chance, so that each kill lands at another point of the work.
    await wait(Math.random() * 200)
    // SIGKILL can't be caught, so the server gets no chance to write anything out on its way down.
    // What survives must have been stored before it was confirmed.
    await server.down('SIGKILL')
    // Lowered only after the kill, so that the loops are still busy when it strikes. Lowering it
    // earlier would let work run out and test a quiet server instead.
    up = false
    writer.link.disconnect()
    // Waits until each loop has ended, so that none of them adds to `known` or `bought` while the
    // records are compared.
    await Promise.all(work)

    await server.up()
    // Read after the restart, so these are the records as the new process has them.
    const { messages, services, accounts } = (await ask<Records>('GET /_control/records')).body
    // Collects the ids that are gone instead of comparing counts, so a failure names the lost
    // messages. The server may hold more messages than `known`: one that was stored but never
    // confirmed is no loss.
    expect([...known].filter(id => !messages[id])).toEqual([])
    const owned = services.list.filter(service => service.user_id === writer.user.id)
    // Each confirmed order must have its service, matched by the note. Here too the reverse isn't
    // demanded.
    expect([...bought].filter(note => !owned.some(service => service.note === note))).toEqual([])
    // Counts the services that exist, not the orders that were confirmed, because an answer can be
    // lost after the purchase went through. With a price of 100, seven services and six confirmed
    // orders, the balance must be 1,000,000,000 less 700. Money taken without a service, or a
    // service given without payment, breaks the equation.
    expect(accounts.people[writer.user.id]!.wallet_balance).toBe(MONEY - plan.price * owned.length)
    ;[writer, reader] = await Promise.all([writer.reconnected(), reader.reconnected()])
  }
  // Without a single confirmed purchase the check on lost orders would pass on an empty set and
  // prove nothing. Messages need no such line, since each round waits for more than 20 of them.
  expect(bought.size).toBeGreaterThan(0)
}, 300_000)
