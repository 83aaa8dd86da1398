// What the people of the town have shown each other lately, and the albums in which they keep it.
import type { AlbumVisibility } from '../world'

/**
 * Supplies the seed with stories, some current and some archived, and with albums that gather
 * archived ones. There are no ids: an album names its stories by their media, and the link holds
 * only together with the owner and the archived mark. Both anna and maxim have an archived
 * photo-lake, for example, so the media alone would not tell whose is meant.
 */
interface SeedStory {
  by: string
  media: string
  caption?: string
  hoursAgo: number
  /**
   * Nicknames parted by spaces; left out when the story has no viewers to record.
   */
  seenBy?: string
  archived?: boolean
  /**
   * Given for the film, while the photos go without it.
   */
  seconds?: number
}

interface SeedAlbum {
  /**
   * Has to be the owner of the stories listed, because the same media turns up under several
   * people.
   */
  by: string
  title: string
  visibility: AlbumVisibility
  /** Media of archived stories, in their order */
  stories: string[]
}

/**
 * For each person the older story comes first, in the current part and again in the archived part;
 * the list as a whole is not sorted by time.
 */
export const seededStories: SeedStory[] = [
  { by: 'alesya', media: 'photo-stork', caption: 'Буслы вярнуліся!', hoursAgo: 7, seenBy: 'yanka tamara' },
  {
    by: 'alesya',
    media: 'film-river',
    seconds: 6,
    hoursAgo: 2,
    seenBy: 'yanka',
    caption: 'Купалле. Вянок Янкі паплыў далей за ўсіх 🌿',
  },
  { by: 'grace', media: 'photo-box', caption: 'He fits, therefore he sits', hoursAgo: 1, seenBy: 'ben' },
  {
    by: 'ben',
    media: 'photo-tram',
    caption: 'Last tram, first umbrella',
    hoursAgo: 4,
    seenBy: 'grace alesya',
  },
  { by: 'ben', media: 'photo-city', hoursAgo: 3, seenBy: 'grace' },
  { by: 'maxim', media: 'photo-aurora', hoursAgo: 11, seenBy: 'anna ben tamara yanka' },
  {
    by: 'tamara',
    media: 'photo-tea',
    hoursAgo: 15,
    seenBy: 'anna maxim alesya',
    caption: 'Снегирь прилетел ровно к чаю. Варенье вишнёвое, без косточек, приходите',
  },
  { by: 'yanka', media: 'photo-boat', caption: 'Першы раўнд: я супраць лужыны', hoursAgo: 5 },
  {
    by: 'anna',
    media: 'photo-balloons',
    caption: 'Проснулась в пять. Не жалею',
    hoursAgo: 6,
    seenBy: 'maxim ben grace tamara alesya',
  },

  { by: 'anna', media: 'photo-lighthouse', caption: 'Маяк', hoursAgo: 400, archived: true },
  { by: 'anna', media: 'photo-lake', hoursAgo: 380, archived: true },
  { by: 'anna', media: 'photo-pie', caption: 'Решётка почти ровная', hoursAgo: 90, archived: true },
  { by: 'anna', media: 'photo-forest', hoursAgo: 60, archived: true },
  { by: 'grace', media: 'photo-cat', caption: 'He says the view is fine', hoursAgo: 70, archived: true },
  { by: 'maxim', media: 'photo-lake', hoursAgo: 381, archived: true },
  { by: 'maxim', media: 'photo-forest', hoursAgo: 300, archived: true },
  { by: 'ben', media: 'photo-city', hoursAgo: 200, archived: true },
]

/**
 * Each entry has an archived story of the same person above. For ben, photo-city fits two of his
 * stories, one 3 hours old and one 200, and it is the archived one that belongs in "Late trains".
 */
export const seededAlbums: SeedAlbum[] = [
  { by: 'anna', title: 'Лето у воды', visibility: 'public', stories: ['photo-lake', 'photo-lighthouse'] },
  { by: 'anna', title: 'Кухня', visibility: 'private', stories: ['photo-pie'] },
  { by: 'grace', title: 'Biscuit', visibility: 'friends', stories: ['photo-cat'] },
  { by: 'maxim', title: 'Палатка', visibility: 'public', stories: ['photo-forest', 'photo-lake'] },
  { by: 'ben', title: 'Late trains', visibility: 'private', stories: ['photo-city'] },
]
