import { copyText } from '../core/ui/clipboard'
import { toast } from '../core/ui/toast'

export async function copyToast(text: string, done = 'کپی شد ✅'): Promise<void> {
  toast(await copyText(text) ? done : 'کپی نشد')
}
