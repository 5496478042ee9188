// Seals an answer for a story's author alone: not even the one who wrote it can open it again.
import { app } from '../../core/app'
import { Explained } from '../../core/failures'
import { api } from '../../core/net/api'

export interface SealedAnswer {
  body: string
  key: string
}

/** Fails rather than let the words out unsealed. */
export async function sealFor(userId: number, text: string): Promise<SealedAnswer> {
  if (!app.E2EE.supported()) throw new Explained('این گوشی رمزنگاری را پشتیبانی نمی‌کند')
  const { pub } = await api<{ pub?: string }>(`/e2ee/key/${userId}`)
  const pubKey = pub && (await app.E2EE.importPubKey(pub))
  if (!pubKey) throw new Explained('ارسال نشد — صاحبِ استوری هنوز برنامه را به‌روز نکرده؛ بعداً دوباره امتحان کن')
  const {
    body,
    keys: [own],
  } = await app.E2EE.encryptFor(text, [{ userId, pubKey }])
  return { body, key: own!.payload }
}
