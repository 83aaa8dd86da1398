import { authBe } from './auth.be'
import { authEn } from './auth.en'
import { authRu } from './auth.ru'
import { callsBe } from './calls.be'
import { callsEn } from './calls.en'
import { callsRu } from './calls.ru'
import { legalBe } from './legal.be'
import { legalEn } from './legal.en'
import { legalRu } from './legal.ru'
import { messengerAccountBe } from './messengerAccount.be'
import { messengerAccountEn } from './messengerAccount.en'
import { messengerAccountRu } from './messengerAccount.ru'
import { messengerChatsBe } from './messengerChats.be'
import { messengerChatsEn } from './messengerChats.en'
import { messengerChatsRu } from './messengerChats.ru'
import { pollsBe } from './polls.be'
import { pollsEn } from './polls.en'
import { pollsRu } from './polls.ru'
import { postsBe } from './posts.be'
import { postsEn } from './posts.en'
import { postsRu } from './posts.ru'
import { storiesBe } from './stories.be'
import { storiesEn } from './stories.en'
import { storiesRu } from './stories.ru'

export interface TextTree {
  [key: string]: string | string[] | TextTree
}

const isGroup = (value: TextTree[string] | undefined): value is TextTree =>
  typeof value === 'object' && !Array.isArray(value)

/**
 * Joins the units of one language key by key at every depth: both halves of the messenger define groups of the same
 * name, and a shallow join would drop the texts of the first. Where two units hold the same key, the later one wins.
 */
export function mergeLocaleMessages(...units: TextTree[]): TextTree {
  const joined: TextTree = {}
  for (const unit of units) {
    for (const [key, value] of Object.entries(unit)) {
      const known = joined[key]
      joined[key] = isGroup(known) && isGroup(value) ? mergeLocaleMessages(known, value) : value
    }
  }
  return joined
}

export const catalogue: Record<'ru' | 'en' | 'be', TextTree> = {
  ru: mergeLocaleMessages(
    authRu,
    legalRu,
    messengerAccountRu,
    messengerChatsRu,
    callsRu,
    postsRu,
    pollsRu,
    storiesRu,
  ),
  en: mergeLocaleMessages(
    authEn,
    legalEn,
    messengerAccountEn,
    messengerChatsEn,
    callsEn,
    postsEn,
    pollsEn,
    storiesEn,
  ),
  be: mergeLocaleMessages(
    authBe,
    legalBe,
    messengerAccountBe,
    messengerChatsBe,
    callsBe,
    postsBe,
    pollsBe,
    storiesBe,
  ),
}
