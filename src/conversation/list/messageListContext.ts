// What a row of the message list knows of the list it stands in. A row reads only what concerns it, so that choosing or
// highlighting one message draws that row and no other.
import type { InjectionKey, Ref } from 'vue'
import type { Conversation, Message } from '@/data/types'

export interface MessageListProps {
  /** Oldest first */
  messages: readonly Message[]
  conversation: Conversation | null
  currentUserId: string
  /** The first messages are on their way, and there is nothing to show yet. */
  isLoading?: boolean
  /** False once the oldest message is here */
  hasMore?: boolean
  onLoadOlder: () => Promise<void>
  /** The list ends before the newest message. */
  hasMoreNewer?: boolean
  onLoadNewer: () => Promise<void>
  selectionMode?: boolean
  selectedIds: ReadonlySet<number>
  textSelectMessageId?: number | null
  contextMenuMessageId?: number | null
  /** Px that the bars of the chat cover */
  topInset?: number
  bottomInset?: number
  commentsEnabled?: boolean
  hideReplyToId?: number | null
  /** The post whose comments the list shows */
  threadRootId?: number | null
}

export interface MessageListEvents {
  toggleSelect: [message: Message]
  enterSelection: [message: Message]
  textSelect: [message: Message]
  openMenu: [message: Message, x: number, y: number]
  reply: [message: Message]
  toggleReaction: [message: Message, emojiKey: string]
  openUser: [userId: string]
  openStickerPack: [message: Message]
  openComments: [message: Message]
  retry: [message: Message]
  cancelAttachment: [message: Message, attachmentId: number]
}

type Handlers<Events> = { [Name in keyof Events]: (...args: Events[Name] & unknown[]) => unknown }

export interface MessageListContext {
  list: Readonly<MessageListProps>
  /** More than two people may write here. The chat's record changes with each message, this hardly ever. */
  isShared: Readonly<Ref<boolean>>
  conversationName: Readonly<Ref<string>>
  threadMessages: () => readonly Message[]
  highlightedId: Readonly<Ref<number | null>>
  handlers: Handlers<MessageListEvents & { navigateReply: [messageId: number] }>
}

export const messageListKey: InjectionKey<MessageListContext> = Symbol('messenger.messageList')
