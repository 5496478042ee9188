import { homedir } from 'node:os'
import { join } from 'node:path'

/** By their version, the oldest browsers that the app must run on, and the package that holds each. */
export const OLD_BROWSERS: Record<string, string> = { 88: 'chrome-aws-lambda@5.5.0', 92: 'chrome-aws-lambda@10.1.0' }

/** Outside the repository, for they are large and rarely needed. */
export const OLD_BROWSERS_FOLDER: string = join(homedir(), '.cache/vesk-browsers')

export const oldBrowser = (version: string): string => join(OLD_BROWSERS_FOLDER, `chromium-${version}`)
