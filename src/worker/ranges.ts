/** What a player asked for out of a whole stored file: some players refuse a whole file in answer to a range. */
export async function rangeOf(whole: Response, header: string | null): Promise<Response> {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? []
  if (!from && !to) return whole

  const body = await whole.blob()
  const { size } = body
  const first = from ? Number(from) : Math.max(0, size - Number(to))
  const last = from && to ? Math.min(Number(to), size - 1) : size - 1
  if (first >= size || first > last) {
    return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } })
  }
  return new Response(body.slice(first, last + 1), {
    status: 206,
    statusText: 'Partial Content',
    headers: {
      'Content-Type': whole.headers.get('content-type') || body.type || 'application/octet-stream',
      'Content-Length': String(last - first + 1),
      'Content-Range': `bytes ${first}-${last}/${size}`,
      'Accept-Ranges': 'bytes',
    },
  })
}
