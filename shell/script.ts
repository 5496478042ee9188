import { fileURLToPath } from 'node:url'
import { build, type Rolldown } from 'vite'

let built: Promise<string> | undefined

/** The simulated shell as one classic script, for a page that talks to these server origins. */
export async function shellScript(origins: string[]): Promise<string> {
  return `globalThis.__VESK_NATIVE__ = ${JSON.stringify({ origins })};\n${await (built ??= bundle())}`
}

async function bundle(): Promise<string> {
  const { output } = (await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      write: false,
      minify: false,
      target: 'es2022',
      rolldownOptions: { input: fileURLToPath(new URL('shell.ts', import.meta.url)), output: { format: 'iife' } },
    },
  })) as Rolldown.RolldownOutput
  return output[0].code
}
