import { copyText } from './clipboard'
import { toast } from './toast'

/** Copies a text and tells how it went. */
export async function copyToast(text: string, done = 'کپی شد ✅'): Promise<void> {
  const copied = await copyText(text)
  toast(copied ? done : 'کپی نشد', { good: copied })
}
