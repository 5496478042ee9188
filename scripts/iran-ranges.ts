// Writes src/vpn/iran-ranges.ts: Iran's addresses as the fewest CIDR ranges.
//   npm i --no-save @ip-location-db/geo-whois-asn-country && node --import tsx scripts/iran-ranges.ts
// RANGES names the package's folder when it lies elsewhere.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const folder = process.env.RANGES || 'node_modules/@ip-location-db/geo-whois-asn-country'
const { name, version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as {
  name: string
  version: string
}
const date = /(\d{4})(\d\d)(\d\d)\d*$/.exec(version)!.slice(1, 4).join('-')

type Stretch = [first: bigint, last: bigint]

/** Neighbours become one, so that they split into fewer ranges. */
function stretches(family: 'ipv4' | 'ipv6'): Stretch[] {
  const joined: Stretch[] = []
  const rows = readFileSync(join(folder, `geo-whois-asn-country-${family}-num.csv`), 'utf8')
    .split('\n')
    .filter(row => row.trimEnd().endsWith(',IR'))
  for (const [first, last] of rows
    .map(row => row.split(',').slice(0, 2).map(BigInt) as Stretch)
    .sort(([one], [other]) => (one < other ? -1 : 1))) {
    const before = joined.at(-1)
    if (before && first <= before[1] + 1n) before[1] = last > before[1] ? last : before[1]
    else joined.push([first, last])
  }
  return joined
}

/** The largest range that starts here and doesn't reach past the end, again and again. */
function split([first, last]: Stretch, bits: number, write: (address: bigint) => string): string[] {
  const ranges: string[] = []
  while (first <= last) {
    let free = 0n
    while (free < bits && first % (2n << free) === 0n && first + (2n << free) - 1n <= last) free++
    ranges.push(`${write(first)}/${bits - Number(free)}`)
    first += 1n << free
  }
  return ranges
}

const dotted = (address: bigint): string => [24n, 16n, 8n, 0n].map(shift => (address >> shift) & 255n).join('.')
/** `URL` knows the one right way to shorten an address. */
const compressed = (address: bigint): string =>
  new URL(`http://[${address.toString(16).padStart(32, '0').match(/.{4}/g)!.join(':')}]`).hostname.slice(1, -1)

const ipv4 = stretches('ipv4').flatMap(stretch => split(stretch, 32, dotted))
const ipv6 = stretches('ipv6').flatMap(stretch => split(stretch, 128, compressed))

writeFileSync(
  'src/vpn/iran-ranges.ts',
  `// Made by scripts/iran-ranges.ts; not to be edited.
// Source: ${name}, ${date}. Data: Number Resource Organization (nro.net), CC BY 4.0; joined and split into ranges here.
// ${ipv4.length} IPv4 and ${ipv6.length} IPv6 ranges.
export const GEO_IR: readonly string[] = \`
${[...ipv4, ...ipv6].join('\n')}
\`.trim().split('\\n')
`,
)
console.log(`${ipv4.length} IPv4 and ${ipv6.length} IPv6 ranges of ${date}`)
