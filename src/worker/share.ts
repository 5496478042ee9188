// The phone's share sheet posts to the installed app. The content waits on the device until the page reads it; nothing is sent.
import { SHARE_CACHE } from './stored'

const MOST = 20

export async function takeShare(request: Request, scope: string): Promise<Response> {
  try {
    await parkShare(await request.formData())
  } catch {
    /* unreadable or no room at all: the app still opens, and finds nothing to offer */
  }
  return Response.redirect(new URL('./?share=1', scope).href, 303)
}

async function parkShare(form: FormData): Promise<void> {
  const cache = await caches.open(SHARE_CACHE)
  await Promise.all((await cache.keys()).map(entry => cache.delete(entry)))

  const files = form
    .getAll('files')
    .filter(item => item instanceof File)
    .filter(file => file.size > 0)
  let stored = 0
  for (const file of files.slice(0, MOST)) {
    try {
      await cache.put(
        `/__share/${stored}`,
        new Response(file, {
          headers: {
            'content-type': file.type || 'application/octet-stream',
            'x-name': encodeURIComponent(file.name || 'file'),
          },
        }),
      )
      stored++
    } catch {
      /* too large for the room left: counted as skipped, the others still go on */
    }
  }
  const field = (name: string): string => {
    const value = form.get(name)
    return typeof value === 'string' ? value : ''
  }
  await cache.put(
    '/__share/meta',
    new Response(
      JSON.stringify({
        n: stored,
        text: [field('text'), field('url')].filter(Boolean).join('\n'),
        subject: field('title'),
        skipped: files.length - stored,
      }),
    ),
  )
}
