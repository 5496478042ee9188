/*
 * Adds up the gzipped sizes of the files that the built `index.html` names, each compressed on its
 * own, in units of 1,000 bytes.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { filesNamedBy } from '../src/worker/named-files'

/** Kilobytes that travel before anything can be drawn. */
export function firstScreenSize(out: string): number {
  const files = filesNamedBy(readFileSync(join(out, 'index.html'), 'utf8'))
  return files.reduce((sum, file) => sum + gzipSync(readFileSync(join(out, file))).length, 0) / 1000
}
