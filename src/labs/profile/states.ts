// Everything that a profile page can look like, and what the lab shows for it.
import type { SteamGame, SteamShowcaseItem } from '@/data/types'
import type { LabAlbum, LabPost, LabProfile, LabStory } from './parts/records'
import type { LabSheet } from './parts/useLabSheets'
import { defaultFeed, ownFeeds } from './posts'
import { demoGames, demoShowcase } from './steam'

/**
 * The flags decide what the functions at the end of this module hand out: hasPosts for the feed,
 * hasTray for stories and albums, hasGaming for games and showcase. The lists themselves are not
 * stored here.
 */
export interface LabState {
  /**
   * Does more than name the state: findLabState searches by it, ownFeeds is indexed by it, and
   * labAlbums compares it with 'stories-many'. Renaming one here alone changes what is drawn.
   */
  key: string
  title: string
  /** What it must look like */
  hint: string
  own: boolean
  loaded: boolean
  failed: boolean
  hasPosts: boolean
  hasTray: boolean
  /**
   * Independent of profile.steam: 'steam-no-link' has games while its steam is null.
   */
  hasGaming: boolean
  /** Open from the start */
  gamingSheet: LabSheet | null
  profile: LabProfile
}

/**
 * The merge is shallow: steam, stats and presence are replaced whole, so an override of one of
 * them must bring all its fields.
 */
const labProfile = (differs: Partial<LabProfile> = {}): LabProfile => ({
  displayName: 'Вера Лугина',
  nickname: 'vera_lug',
  initials: 'ВЛ',
  hasAvatar: true,
  hasCover: true,
  steam: { persona_name: 'lug_vera', profile_url: 'https://steamcommunity.com/id/lug_vera' },
  hasStats: true,
  isFriend: true,
  isPublicProfile: false,
  stats: { posts: 128, friends: 64, followers: 1203 },
  presence: { isOnline: true, lastSeenAt: null },
  ...differs,
})

const second = { displayName: 'Тимур Сафин', nickname: 'timur_saf', initials: 'ТС', isFriend: false }
/**
 * Leaves hasCover out, so 'empty' keeps the cover of labProfile, while 'error' turns it off
 * itself.
 */
const nobody = {
  displayName: '',
  nickname: '',
  initials: '',
  hasAvatar: false,
  steam: null,
  hasStats: false,
  isFriend: false,
  presence: null,
}
/**
 * Repeats friends and followers from labProfile, because stats is replaced as a whole and they
 * would be lost otherwise.
 */
const noPosts = { posts: 0, friends: 64, followers: 1203 }

/**
 * The presence goes through untouched, and null stands for nothing known. The tray and the posts
 * stay on, as state() has them by default.
 */
const foreign = (presence: LabProfile['presence']): Partial<LabState> => ({
  own: false,
  profile: labProfile({
    displayName: 'Марта Ким',
    nickname: 'marta_kim',
    initials: 'МК',
    steam: null,
    hasStats: false,
    isPublicProfile: true,
    presence,
  }),
})

/** Some hours ago, but never before today. */
export function labHoursAgoToday(hours: number): string {
  // The clock is read once, so the shift and the comparison of days speak of the same moment. The
  // list of states calls this while the module loads, so the time it shows does not move on
  // afterwards.
  const now = new Date()
  const moment = new Date(now)
  // Hours below zero roll back into the day before: at 2:10, 2 - 3 = -1 gives 23:10 yesterday.
  // Seconds are dropped, so 15:47:30 becomes 12:47:00.
  moment.setHours(now.getHours() - hours, now.getMinutes(), 0, 0)
  // Another day of the month means that midnight was crossed, and the moment is moved up to the
  // start of today. At 3:00 the result is 0:00 of the same day and stays. Comparing the day alone
  // is enough for a few hours, not for spans of a month.
  if (moment.getDate() !== now.getDate()) moment.setTime(new Date(now).setHours(0, 0, 0, 0))
  // Written in UTC, so the date in the string may differ from the local one that was just
  // compared.
  return moment.toISOString()
}

/**
 * The defaults describe the reader's own loaded profile with posts and a tray, but without games.
 * Differs comes last and wins, and a profile in it replaces the default one whole, which is why
 * entries build theirs with labProfile. The shown title carries the key: 'full · всё есть'.
 */
const state = (key: string, title: string, hint: string, differs: Partial<LabState> = {}): LabState => ({
  key,
  title: `${key} · ${title}`,
  hint,
  own: true,
  loaded: true,
  failed: false,
  hasPosts: true,
  hasTray: true,
  hasGaming: false,
  gamingSheet: null,
  profile: labProfile(),
  ...differs,
})

/** The first is shown when none is asked for. */
export const profileLabStates: readonly LabState[] = [
  state('full', 'всё есть', 'Имя, ник, фото, обложка, пилюли, сторис, альбомы и три поста.'),
  state('no-avatar', 'аватара нет', 'Вместо фото — круг с инициалами. Остальное на месте.', {
    profile: labProfile({ ...second, hasAvatar: false }),
  }),
  state('no-cover', 'обложки нет', 'Полосы сверху нет совсем, карточка начинается сразу. Аватар не поднят.', {
    profile: labProfile({ hasCover: false }),
  }),
  state(
    'no-cover-no-avatar',
    'нет ни обложки, ни аватара',
    'Карточка без полосы, в ней круг с инициалами 80 px.',
    { profile: labProfile({ ...second, hasCover: false, hasAvatar: false }) },
  ),
  state('long-name', 'длинные имя и ник', 'Имя и ник обрезаны многоточием, каждый в одну строку.', {
    profile: labProfile({
      displayName: 'Анастасия Владиславовна Преображенская',
      nickname: 'anastasia_vladislavovna_preobr_1987',
      initials: 'АП',
    }),
  }),
  state(
    'nick-only',
    'имени нет, только ник',
    'Ник стоит на месте имени, в его размере. Посты подписаны ником.',
    {
      profile: labProfile({ displayName: '' }),
    },
  ),
  state(
    'no-stories',
    'сторис нет',
    'Ряда сторис нет. Кольцо со знаком плюс переехало в строку нового поста.',
    {
      hasTray: false,
    },
  ),
  state('stories-many', 'три альбома', 'После своей сторис три альбома. Ряд один и прокручивается вбок.'),
  state('no-gaming', 'совсем без Steam', 'Нет пилюль Steam, игр и витрины. Ничто не зовёт привязать Steam.', {
    profile: labProfile({ steam: null }),
  }),
  state(
    'gaming',
    'пилюли Steam, игр и витрины',
    'Рядом с постами пилюли игр, витрины и Steam. Обе шторки закрыты.',
    { hasGaming: true },
  ),
  state(
    'steam-no-nickname',
    'Steam есть, ника нет',
    'На пилюле написано «Steam». Она неактивна и ничего не открывает.',
    { profile: labProfile({ steam: { persona_name: null, profile_url: null } }) },
  ),
  state('steam-no-link', 'игры есть, ссылки Steam нет', 'Пилюли игр и витрины работают, пилюли Steam нет.', {
    hasGaming: true,
    profile: labProfile({ steam: null }),
  }),
  state(
    'games-sheet-open',
    'шторка с играми',
    'Шторка с тремя играми открыта сразу. Страница под ней затемнена и не прокручивается.',
    { hasGaming: true, gamingSheet: 'games' },
  ),
  state(
    'showcase-sheet-open',
    'шторка с витриной',
    'Шторка с витриной открыта сразу: восемь предметов в рамках редкости и общая цена.',
    { hasGaming: true, gamingSheet: 'showcase' },
  ),
  state('empty', 'ничего не загружено', 'Заглушка шапки и две заглушки постов. Сторис и нового поста нет.', {
    loaded: false,
    hasPosts: false,
    hasTray: false,
    profile: labProfile(nobody),
  }),
  state(
    'no-posts',
    'пустая лента',
    'Шапка и сторис на месте, вместо ленты — приглашение написать первый пост.',
    {
      hasPosts: false,
      profile: labProfile({ steam: null, hasStats: false, isFriend: false, stats: noPosts }),
    },
  ),
  state(
    'error',
    'профиль не загрузился',
    'Пустой круг аватара, под ним сообщение об ошибке и кнопка «Повторить». Ленты нет.',
    {
      failed: true,
      hasPosts: false,
      hasTray: false,
      profile: labProfile({ ...nobody, hasCover: false, stats: noPosts }),
    },
  ),
  state(
    'post-types',
    'витрина типов постов',
    'Девять постов: текст, одно, два, три и пять фото, три опроса и репост.',
  ),
  state(
    'post-long',
    'длинный текст и одно фото',
    'Четыре абзаца с отступами между ними, затем фото. Слова переносятся, ничего не обрезано.',
  ),
  state('post-many-media', 'шесть фото', 'Один пост, шесть плиток: первая широкая, остальные квадратные.'),
  state(
    'post-poll-voted',
    'опрос, голос уже учтён',
    'Голоса и проценты у каждого ответа, свой ответ выделен цветом. Справа внизу отметка о голосе.',
  ),
  state(
    'foreign',
    'чужой профиль, в сети',
    'Кнопки действий вместо строки нового поста. Зелёная точка и строка «в сети».',
    foreign({ isOnline: true, lastSeenAt: null }),
  ),
  state(
    'foreign-last-seen',
    'был(а) сегодня в HH:MM',
    'Серая точка и сегодняшнее время последнего визита.',
    foreign({ isOnline: false, lastSeenAt: labHoursAgoToday(3) }),
  ),
  state(
    'foreign-offline',
    'был(а) давно — 14 авг.',
    'Серая точка и дата последнего визита: день и месяц.',
    foreign({ isOnline: false, lastSeenAt: '2026-08-14T18:20:00Z' }),
  ),
  state('foreign-no-presence', 'данных о сети нет', 'Ни точки, ни строки о последнем визите.', foreign(null)),
]

/**
 * Takes anything, such as a raw query value. What equals no key strictly, undefined included,
 * gives the first state, 'full', so the list must not become empty.
 */
export const findLabState = (key: unknown): LabState =>
  profileLabStates.find((one) => one.key === key) ?? profileLabStates[0]!

export function labStories({ hasTray, own }: LabState): LabStory[] {
  if (!hasTray) return []
  return [
    own ? { initials: 'ВЛ', label: 'Моя', seen: false } : { initials: 'МК', label: 'Марта', seen: false },
  ]
}

/**
 * The key matters for the reader's own profile alone, since a foreign one returns earlier with its
 * two albums.
 */
export function labAlbums({ hasTray, own, key }: LabState): LabAlbum[] {
  if (!hasTray) return []
  if (!own)
    return [
      { title: 'Горы', count: 17, mine: false },
      { title: 'Кофе', count: 6, mine: false },
    ]
  const albums = [
    { title: 'Море', count: 24, mine: true },
    { title: 'Дача', count: 9, mine: true },
  ]
  // The third album goes into a new array. Titles must stay different, as they identify an album
  // within the tray.
  return key === 'stories-many' ? [...albums, { title: 'Коты', count: 5, mine: true }] : albums
}

/**
 * Counts what would be drawn instead of reading hasTray, so it follows the two functions if they
 * come to return nothing for other reasons.
 */
export const labTrayEmpty = (state: LabState): boolean =>
  !labStories(state).length && !labAlbums(state).length

/**
 * Hands out the shared array itself, as labShowcase does, so callers must not change it.
 */
export const labGames = ({ hasGaming }: LabState): SteamGame[] => (hasGaming ? demoGames : [])
export const labShowcase = ({ hasGaming }: LabState): SteamShowcaseItem[] => (hasGaming ? demoShowcase : [])

export function labPosts({ hasPosts, key, own, profile }: LabState): LabPost[] {
  // Comes before the lookup, so a state without posts shows none even if ownFeeds has its key. The
  // states with a nameless profile rely on this: no post is left without an author.
  if (!hasPosts) return []
  const { displayName, nickname, initials } = profile
  // An empty name is a string and not null, so || is needed for the fall back to the nickname:
  // 'nick-only' signs its posts 'vera_lug'. Each post is copied before the author is added, which
  // keeps the shared feeds unchanged, though reactions and polls are still the same objects.
  return (ownFeeds[key] ?? defaultFeed).map((post) => ({
    ...post,
    author: displayName || nickname,
    initials,
    isMine: own,
  }))
}
