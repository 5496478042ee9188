// Signs in with a password, which stays on this device unless the server has it already.
import { api, ApiError } from '../../core/net/api'
import { askTwice } from '../../core/net/ask-twice'
import { loginBody, serverHas, sureAuthParams, type SecondStep } from './login-proof'
import { mayLeave } from './may-leave'
import type { Entry } from './session'

export async function logIn(username: string, password: string, second?: SecondStep): Promise<Entry> {
  const body = await loginBody(username, password, second)
  try {
    return await askTwice(() => api<Entry>('/login', { method: 'POST', body }))
  } catch (failure) {
    if (!body.auth || !isWrong(failure) || !(await lacksProof(username)) || !(await isFromOutside())) throw failure
    serverHas(username, password)
    return logIn(username, password, second)
  }
}

const isWrong = (failure: unknown): boolean =>
  failure instanceof ApiError && !failure.need2fa && [400, 401, 403].includes(failure.status ?? 0)

/** A new password by SMS or from staff has taken the proof's place. Whoever has taken the server can say so, too. */
const lacksProof = async (username: string): Promise<boolean> => ((await sureAuthParams(username)).ver ?? 1) < 2

const isFromOutside = (): Promise<boolean> =>
  mayLeave({
    title: 'این رمز را چه کسی ساخته؟',
    why: 'سرور آن را نشناخت. رمزی که خودت همیشه می‌زنی از این دستگاه بیرون نمی‌رود، چون همهٔ پیام‌هایت با آن باز می‌شوند. فقط رمزِ تازه‌ای که پشتیبانی داده یا با پیامک عوض شده، یک بار به سرور فرستاده می‌شود.',
    yes: 'پشتیبانی داده، یا تازه با پیامک عوض شده',
    no: 'رمزِ همیشگیِ خودم است',
  })
