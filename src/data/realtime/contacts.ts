// What the service says about contacts, for the pages that show them.
import { createListeners } from './listeners'

const book = createListeners<[]>('[contactsRealtime] listener error:')
const requests = createListeners<[requestId: number]>('[contactsRealtime] request listener error:')

/** Somebody's name, picture or place in the contact book changed, or who may see them. Answers how to stop. */
export const onContactsBookInvalidated = book.add
export const notifyContactsBookInvalidated = book.call

/** Somebody wants to be a contact. Answers how to stop. */
export const onIncomingContactRequest = requests.add
export const notifyIncomingContactRequest = requests.call
