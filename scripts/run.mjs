// `node scripts/run.mjs FILE` runs a TypeScript file on a machine that may have nothing but Node.js yet.
import { execSync } from 'node:child_process'
import { statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

const changedAt = file => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0
// npm writes its own copy of the lock file last, so it tells that an installation was finished.
if (changedAt('node_modules/.package-lock.json') < changedAt('package-lock.json')) {
  console.log('Installing what is missing…')
  execSync('npm ci', { stdio: 'inherit' })
}

const { register } = await import('tsx/esm/api')
register()
await import(`../${process.argv[2]}`)
