import { countUnsent } from '../announce'
import { IS_EN } from '../build'
import { valuesOf } from '../device'
import { S } from '../state'
import { uiConfirm } from './questions'

const isBegun = (key: string): boolean => /^(draft|typed):/.test(key)

/** Signing out takes all of an account off this device. What was written in one that isn't in use can't be counted, so it is always told. */
export async function sureToSignOut({ uid, name }: { uid: number; name: string }): Promise<boolean> {
  const loses = uid !== S.me?.id || valuesOf(uid).some(isBegun) || (await countUnsent()) > 0
  return uiConfirm(
    loses
      ? `از حسابِ «${name}» خارج می‌شوی؟ آنچه در آن نوشته و نفرستاده‌ای پاک می‌شود، و برای برگشتن رمزش لازم است.`
      : 'از حساب خارج می‌شوی؟',
    { ok: IS_EN ? 'Log out' : 'خروج', danger: true },
  )
}
