// What the line under the app's name says: the connection, a refused pin, the list on its way.
import { t } from '@/core/i18n'
import type { useConversationsStore } from '@/messages/conversationsStore'
import type { useMessengerRuntimeStore } from '@/runtime/runtime'

type Runtime = Pick<
  ReturnType<typeof useMessengerRuntimeStore>,
  'isReady' | 'wsConnectionState' | 'isWsConnected'
>
type Conversations = Pick<
  ReturnType<typeof useConversationsStore>,
  'items' | 'isLoading' | 'isSyncing' | 'pinError'
>

/** `isBusy`: some of it will be over in a moment. */
export function headerStatus(
  { isReady, wsConnectionState, isWsConnected }: Runtime,
  { items, isLoading, isSyncing, pinError }: Conversations,
): { text: string; isBusy: boolean } {
  const entries: { text: string; isBusy: boolean }[] = []
  const add = (text: string, isBusy = true) => entries.push({ text, isBusy })

  if (!isReady) add(t('messenger.header.starting'))
  else if (wsConnectionState === 'reconnecting') add(t('messenger.header.wsReconnecting'))
  else if (wsConnectionState === 'connecting') add(t('messenger.header.wsConnecting'))
  else if (!isWsConnected) add(t('messenger.header.wsOffline'), false)

  if (pinError === 'pin_limit') add(t('messenger.conversations.pinLimit'), false)

  if (isSyncing) add(t('messenger.header.syncing'))
  else if (isLoading && !items.length) add(t('messenger.header.loadingList'))

  return { text: entries.map(({ text }) => text).join(' · '), isBusy: entries.some(({ isBusy }) => isBusy) }
}
