// What the people of the town have shown each other lately, and the albums in which they keep it.
import type { AlbumVisibility } from '../stories'

interface SeedStory {
  by: string
  media: string
  caption?: string
  hoursAgo: number
  seenBy?: string
  archived?: boolean
  seconds?: number
}

interface SeedAlbum {
  by: string
  title: string
  visibility: AlbumVisibility
  /** Media of archived stories, in their order */
  stories: string[]
}

export const seededStories: SeedStory[] = [
  { by: 'alesya', media: 'photo-lake', caption: 'Вечар на Браславе', hoursAgo: 5, seenBy: 'yanka anna' },
  { by: 'grace', media: 'photo-cat', caption: 'He says the view is fine', hoursAgo: 1, seenBy: 'ben' },
  { by: 'maxim', media: 'photo-forest', hoursAgo: 9, seenBy: 'anna ben tamara yanka' },
  { by: 'anna', media: 'photo-city', caption: 'Не спится', hoursAgo: 3, seenBy: 'maxim ben grace' },
  { by: 'anna', media: 'photo-pie', hoursAgo: 50, archived: true },
]

export const seededAlbums: SeedAlbum[] = [
  { by: 'anna', title: 'Кухня', visibility: 'friends', stories: ['photo-pie'] },
]
