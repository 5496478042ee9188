// The addresses that a configuration leans on.

/** Asked for names under .ir only. It lies inside Iran's ranges, so its answers come without the tunnel. */
export const DOMESTIC_RESOLVER = '217.218.127.127'
/** Asked for everything else, through the tunnel: a domestic one answers filtered names with a block page. */
export const PUBLIC_RESOLVERS = ['1.1.1.1', '8.8.8.8'] as const
/** Answers 204 with nothing; the core times its servers by it. */
export const PROBE_URL = 'https://www.gstatic.com/generate_204'
