import { buildPage } from '../../scripts/build'

/** A single journey started by hand gets a fresh page too. */
export default function build(): void {
  buildPage(process.env.OUT!, 'trial')
}
