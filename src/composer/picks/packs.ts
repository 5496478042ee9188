import { faNum } from '../../core/format'
import { toast } from '../../core/ui/toast'
import { changeStickers, type StickerPack } from './catalogue'

export const countOf = ({ stickers }: StickerPack): string => `${faNum(stickers.length)} استیکر`

/** Into the user's panel, or out of it. */
export async function installPack(id: number, on: boolean): Promise<void> {
  await changeStickers(`packs/${id}/install`, { on })
  toast(on ? 'پک اضافه شد ✅' : 'پک از پنلت برداشته شد')
}
