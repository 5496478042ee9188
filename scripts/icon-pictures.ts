// Renders the app's mark, public/icons/icon.svg, into the PNG sizes that phones and browsers ask for.
//   node --import tsx scripts/icon-pictures.ts      CHROMIUM names the browser when it lies elsewhere.
import { readFileSync, writeFileSync } from 'node:fs'
import { chromium } from '@playwright/test'
import { CHROMIUM } from '../tests/helpers/chromium'

/** Phones cut the corners themselves, so the pictures fill their square. */
const mark = readFileSync('public/icons/icon.svg', 'utf8').replace(/ rx="\d+"/, '')

/** An icon file that holds one PNG, for browsers that look for nothing else. */
function favicon(png: Buffer, size: number): Buffer {
  const head = Buffer.alloc(22)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(1, 4)
  head.writeUInt8(size, 6)
  head.writeUInt8(size, 7)
  head.writeUInt16LE(1, 10)
  head.writeUInt16LE(32, 12)
  head.writeUInt32LE(png.length, 14)
  head.writeUInt32LE(head.length, 18)
  return Buffer.concat([head, png])
}

async function main(): Promise<void> {
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  const page = await browser.newPage()
  const draw = async (picture: string, size: number): Promise<Buffer> => {
    await page.setViewportSize({ width: size, height: size })
    await page.setContent(`<style>body { margin: 0 } svg { display: block; width: 100vw }</style>${picture}`)
    return page.screenshot({ omitBackground: true })
  }
  for (const size of [192, 512, 1024]) writeFileSync(`public/icons/icon-${size}.png`, await draw(mark, size))
  writeFileSync('public/favicon.ico', favicon(await draw(readFileSync('public/icons/icon.svg', 'utf8'), 32), 32))
  await browser.close()
}

void main()
