import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { brotliCompressSync, constants, gzipSync } from 'node:zlib'

const SOURCES = [
  'index.html',
  'desktop-install.html',
  'desktop-install-en.html',
  'vite.config.ts',
  'scripts/markup-layout.ts',
  'package.json',
  'package-lock.json',
  'src',
  'public',
]

/** When the newest thing below changed; folders count too, because a deleted file leaves no other trace. */
function changedAt(path: string): number {
  const found = statSync(path, { throwIfNoEntry: false })
  if (!found) return 0
  const inside = found.isDirectory() ? readdirSync(path).map(name => changedAt(join(path, name))) : []
  return Math.max(found.mtimeMs, ...inside)
}

/** Builds the page into `out` unless the same lies there already. Mode "trial" shows the app's handles to journeys. */
export function buildPage(out: string, mode: 'production' | 'trial'): void {
  const settings = Object.keys(process.env).filter(name => name.startsWith('VITE_'))
  const made = JSON.stringify([mode, ...settings.sort().map(name => [name, process.env[name]])])
  const note = join(out, '.made')
  // The worker is written last, so an interrupted build counts as none.
  const isNewer = changedAt(join(out, 'sw.js')) > Math.max(...SOURCES.map(changedAt))
  if (isNewer && existsSync(note) && readFileSync(note, 'utf8') === made) return
  // In a process of its own: a test runner's NODE_ENV would make it a development build.
  execFileSync(
    process.execPath,
    ['node_modules/vite/bin/vite.js', 'build', '--mode', mode, '--logLevel', 'warn', '--bypass-lock'],
    {
      stdio: 'inherit',
      env: { ...process.env, OUT: out, NODE_ENV: 'production' },
    },
  )
  compress(out)
  writeFileSync(note, made)
}

/** Lays a compressed copy beside each text, for servers that hand those out. */
function compress(folder: string): void {
  for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!/\.(html|js|css|json|svg|txt)$/.test(file)) continue
    const text = readFileSync(join(folder, file))
    writeFileSync(
      join(folder, `${file}.br`),
      brotliCompressSync(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 11 } }),
    )
    writeFileSync(join(folder, `${file}.gz`), gzipSync(text))
  }
}
