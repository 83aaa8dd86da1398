import { authHttp } from '@/core/session/http'

/** Lets the computer in that shows this token. */
export async function confirmDesktopLogin(token: string): Promise<void> {
  await authHttp.post('/v1/auth/desktop/confirm', { token })
}
