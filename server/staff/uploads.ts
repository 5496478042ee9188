// Pictures that staff put into the shop, the help and the app: everybody may see them.
import { admin } from '../accounts/accounts'
import { api, Refusal } from '../ground/api'
import { fileIn, storeFile } from '../ground/files'

const MOST_BYTES = 5 * 2 ** 20

api.post('/admin/upload', async c => {
  const me = admin(c)
  const file = await fileIn(c)
  if (!/^image\/(png|jpeg|gif|webp)$/.test(file.type)) throw new Refusal('فقط عکس')
  if (file.size > MOST_BYTES) throw new Refusal('عکس باید کوچک‌تر از ۵ مگابایت باشد', 413)
  return c.json({ url: (await storeFile(me.id, file)).file_path })
})
