// What the header of a profile shows, own or somebody else's.
import { t, translator } from '@/core/i18n'
import { formatLastSeen } from '@/core/texts/moments'
import { characters, initialsOf } from '@/core/ui/avatar'
import type { UserPresence } from '@/data/types'

export interface ProfileName {
  /** May be empty, like the next one */
  name: string
  /** Without the at sign */
  nickname: string
}

type Text = string | null | undefined

/**
 * Blank parts drop out before joining, so ' Ann ' with a null last name gives 'Ann' without a
 * space at the end.
 */
export const splitProfileName = (first: Text, last: Text, nickname: Text): ProfileName => ({
  name: [first, last]
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(' '),
  nickname: nickname?.trim() ?? '',
})

/**
 * The name comes first, then two characters of the nickname, so 'ben' without a name gives 'BE',
 * and 'U' stands where both are empty.
 */
export const profileInitials = ({ name, nickname }: ProfileName): string =>
  initialsOf(name) || characters(nickname).slice(0, 2).join('').toUpperCase() || 'U'

export interface ProfilePresence {
  dot: 'online' | 'offline' | 'none'
  text: string
}

export function profilePresence(presence: UserPresence | undefined): ProfilePresence {
  if (presence?.isOnline) return { dot: 'online', text: t('messenger.conversation.status.online') }
  // Without a known presence, or without a text for the time, there is no dot at all: 'offline' is
  // shown only together with when they were last seen.
  const time = presence && formatLastSeen(presence.lastSeenAt, t, translator.locale.value)
  return time
    ? { dot: 'offline', text: t('messenger.conversation.status.lastSeen', { time }) }
    : { dot: 'none', text: '' }
}

export type GamingSheet = 'games' | 'showcase'
export const gamingSheetId = (sheet: GamingSheet): string => `profile-${sheet}-sheet`
