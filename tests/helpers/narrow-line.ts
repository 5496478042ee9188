// A line to the server that carries only so much. Its connections share it, piece by piece.
import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'

export interface NarrowLine {
  address: string
  /** What it has carried, both ways. */
  bytes(): number
  close(): void
}

const PIECE = 1400

/** `kbps` down; up is free, because a page asks in few words. `delay` is one way, in milliseconds. */
export async function narrowLine(port: number, kbps: number, delay = 50): Promise<NarrowLine> {
  const waiting: { page: Socket; answer: Buffer; server: Socket }[] = []
  let free = 0
  let bytes = 0
  let carrying = false
  const carry = (): void => {
    const next = waiting.shift()
    carrying = !!next
    if (!next) return
    const { page, answer, server } = next
    const piece = answer.subarray(0, PIECE)
    free = Math.max(performance.now(), free) + (piece.length * 8) / kbps
    setTimeout(() => page.write(piece), free - performance.now() + delay)
    if (answer.length > PIECE) waiting.push({ page, answer: answer.subarray(PIECE), server })
    else server.resume()
    setTimeout(carry, free - performance.now())
  }
  const door = createServer(page => {
    const server = connect(port, 'localhost')
    for (const end of [page, server])
      end.setNoDelay().on('error', () => {
        page.destroy()
        server.destroy()
      })
    page.on('data', words => {
      bytes += words.length
      setTimeout(() => server.write(words), delay)
    })
    page.on('close', () => server.destroy())
    server.on('data', answer => {
      bytes += answer.length
      server.pause()
      waiting.push({ page, answer, server })
      if (!carrying) carry()
    })
    // The server has done its part long before the line has.
    server.on('end', () => {
      const end = (): void => {
        const left = waiting.some(piece => piece.page === page) || free > performance.now()
        setTimeout(left ? end : () => page.end(), delay + 100)
      }
      end()
    })
  })
  door.listen(0, 'localhost')
  await once(door, 'listening')
  return {
    address: `http://localhost:${(door.address() as AddressInfo).port}`,
    bytes: () => bytes,
    close: () => {
      door.close()
    },
  }
}
