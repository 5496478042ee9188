// Text travels compressed: pages, scripts, styles and longer answers. Pictures and uploads are left as they are.
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import type { MiddlewareHandler } from 'hono'
import type { Web } from './api'

const TEXT = /^(text\/|application\/(json|javascript)|image\/svg)/
/** Less than this fits into one packet anyway. */
const WORTH_IT = 1000

const brotli = promisify(brotliCompress)
const zip = promisify(gzip)
const pack = {
  br: (text: Buffer) => brotli(text, { params: { [constants.BROTLI_PARAM_QUALITY]: 4 } }),
  gzip: (text: Buffer) => zip(text),
}

export const compressed: MiddlewareHandler<Web> = async (c, next) => {
  await next()
  const { status, headers } = c.res
  if (
    c.req.method === 'HEAD' ||
    status !== 200 ||
    headers.has('Content-Encoding') ||
    !TEXT.test(headers.get('Content-Type') ?? '')
  )
    return
  c.header('Vary', 'Accept-Encoding', { append: true })
  const encoding = (['br', 'gzip'] as const).find(name =>
    c.req
      .header('Accept-Encoding')
      ?.split(/\s*,\s*/)
      .includes(name),
  )
  if (!encoding) return
  const text = Buffer.from(await c.res.arrayBuffer())
  const worthIt = text.length >= WORTH_IT
  c.res = new Response(worthIt ? await pack[encoding](text) : text, c.res)
  c.res.headers.delete('Content-Length')
  if (worthIt) c.res.headers.set('Content-Encoding', encoding)
}
