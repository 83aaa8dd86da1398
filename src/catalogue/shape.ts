import type { authRu } from './auth.ru'
import type { callsRu } from './calls.ru'
import type { legalRu } from './legal.ru'
import type { messengerAccountRu } from './messengerAccount.ru'
import type { messengerChatsRu } from './messengerChats.ru'
import type { pollsRu } from './polls.ru'
import type { postsRu } from './posts.ru'
import type { storiesRu } from './stories.ru'

/** The Russian texts give the shape: the other languages fill the same keys, no more and no fewer. */
export type Translation<T> = {
  [K in keyof T]: T[K] extends string ? string : T[K] extends readonly string[] ? string[] : Translation<T[K]>
}

/** The same tree without the key or group at a dotted path. */
type Without<T, Path extends string> = Path extends `${infer Head}.${infer Rest}`
  ? { [K in keyof T]: K extends Head ? Without<T[K], Rest> : T[K] }
  : Omit<T, Path>

/** Only Russian has this text. */
export type AuthTranslation = Without<Translation<typeof authRu>, 'auth.callWait.expiredInfo'>

/** Belarusian has no day labels of its own and shows the Russian ones. */
export type BelarusianChats = Without<Translation<typeof messengerChatsRu>, 'messenger.conversation.date'>

type Messenger = typeof messengerAccountRu.messenger & typeof messengerChatsRu.messenger

export type Catalogue = typeof authRu &
  typeof legalRu & { messenger: Messenger } & typeof callsRu &
  typeof postsRu &
  typeof pollsRu &
  typeof storiesRu

type KeysOf<T, Leaf> = {
  [K in keyof T & string]: T[K] extends Leaf
    ? K
    : T[K] extends string | readonly string[]
      ? never
      : `${K}.${KeysOf<T[K], Leaf>}`
}[keyof T & string]

/** Dotted key of a single text. */
export type TextKey = KeysOf<Catalogue, string>

/** Dotted key of a list of texts. */
export type ListKey = KeysOf<Catalogue, readonly string[]>
