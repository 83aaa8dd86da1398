// People who are shown with less than a name and a picture.

/** What the service puts in place of a name that the viewer may not see. */
export const hiddenUserNameMarker = 'Пользователь скрыт'
export const isHiddenUserName = (name: string | null | undefined): boolean =>
  name?.trim() === hiddenUserNameMarker
/** Empty when there is none to see */
export const visibleName = (name: string | null | undefined): string =>
  isHiddenUserName(name) ? '' : (name?.trim() ?? '')

/** Guests of a call or a community have no account. */
export const isGuestUserId = (id: unknown): boolean => typeof id === 'string' && id.startsWith('guest_')

/** The picture of everybody whom the viewer blocked. */
export const blockedAvatarPath = '/mascots/blocked_512x512.png'
