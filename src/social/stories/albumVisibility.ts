import { t } from '@/core/i18n'
import type { AlbumVisibility } from './storiesApi'

const labels = {
  public: 'stories.album.visibilityAll',
  friends: 'stories.album.visibilityFriends',
  private: 'stories.album.visibilityNone',
} as const

export const albumVisibilities = Object.keys(labels) as AlbumVisibility[]

/** A value that this client does not know counts as the most careful one. */
export const visibilityLabel = (visibility: AlbumVisibility): string =>
  t(labels[visibility] ?? labels.private)
