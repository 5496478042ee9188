import { BlockList, isIPv6 } from 'node:net'
import { expect, it } from 'vitest'
import { GEO_IR } from './iran-ranges'
import { DOMESTIC_RESOLVER, PUBLIC_RESOLVERS } from './settings'

/** First and last address; IPv6 behind all of IPv4. */
function reach(range: string): [first: bigint, last: bigint] {
  const [address, length] = range.split('/') as [string, string]
  if (!isIPv6(address)) {
    const first = address.split('.').reduce((sum, part) => sum * 256n + BigInt(part), 0n)
    return [first, first + (1n << (32n - BigInt(length))) - 1n]
  }
  const [head, tail] = address.split('::').map(half => half.split(':').filter(Boolean)) as [string[], string[]?]
  const groups = tail ? [...head, ...Array<string>(8 - head.length - tail.length).fill('0'), ...tail] : head
  const first = groups.reduce((sum, group) => sum * 65536n + BigInt(`0x${group}`), 0n)
  return [first, first + (1n << (128n - BigInt(length))) - 1n]
}

it('ranges rise without touching each other twice, and begin where their length allows', () => {
  let before = -1n
  for (const range of GEO_IR) {
    const [first, last] = reach(range)
    expect(first, range).toBeGreaterThan(before)
    expect(first % (last - first + 1n), range).toBe(0n)
    before = last
  }
})

it("Iran's resolver answers without the tunnel, the public ones through it", () => {
  const iran = new BlockList()
  for (const range of GEO_IR) {
    const [address, length] = range.split('/') as [string, string]
    iran.addSubnet(address, Number(length), isIPv6(address) ? 'ipv6' : 'ipv4')
  }
  expect(iran.check(DOMESTIC_RESOLVER)).toBe(true)
  for (const resolver of PUBLIC_RESOLVERS) expect(iran.check(resolver)).toBe(false)
})
