import type { Visibility } from '@/core/session/authApi'

/** The service and older versions of this app may have stored other words. */
export const isVisibility = (value: unknown): value is Visibility =>
  value === 'everyone' || value === 'friends' || value === 'nobody'
