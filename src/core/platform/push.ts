// The phone's notifications. On Android our own plugin keeps the shown ones, so that it can leave out those of the chat
// on screen; without it they can only be removed all together. A browser has none.
import { Capacitor, registerPlugin, type PluginListenerHandle } from '@capacitor/core'
import { PushNotifications } from '@capacitor/push-notifications'
import { isPhone } from './device'
import { listenTo } from './listener'

interface NotificationStatePlugin {
  clearAllNotifications: () => Promise<void>
  clearConversationNotifications: (options: { conversationId: string }) => Promise<void>
  setActiveConversation: (options: { conversationId: string | null }) => Promise<void>
  setAppInForeground: (options: { inForeground: boolean }) => Promise<void>
  consumePendingOpenConversation: () => Promise<{ conversationId?: string | null }>
  addListener: (
    event: 'openConversation',
    callback: (event: { conversationId?: string | null }) => void,
  ) => Promise<PluginListenerHandle>
}

const NotificationState = registerPlugin<NotificationStatePlugin>('NotificationState')

/** What our service sends along with a notification. */
export interface PushData {
  conversation_id?: string | number
}

/** None of these calls is worth a failed sign-out or a chat that does not open. */
async function quietly(call: () => Promise<unknown>): Promise<void> {
  try {
    await call()
  } catch {
    // the notification stays until the user takes it away
  }
}

const keepsShown = () => Capacitor.isPluginAvailable('NotificationState')
const removeAllDelivered = () => PushNotifications.removeAllDeliveredNotifications()

export const clearAllNotifications = (): Promise<void> =>
  quietly(async () => {
    if (keepsShown()) await NotificationState.clearAllNotifications()
    else if (isPhone()) await removeAllDelivered()
  })

export const clearConversationNotifications = (conversationId: number): Promise<void> =>
  quietly(async () => {
    if (keepsShown())
      await NotificationState.clearConversationNotifications({ conversationId: String(conversationId) })
    else if (isPhone()) await removeAllDelivered()
  })

/** The chat on screen: our own plugin shows none of its notifications from now on; else those already there go. */
export const setActiveConversation = (conversationId: number | null): Promise<void> =>
  quietly(async () => {
    if (keepsShown())
      await NotificationState.setActiveConversation({
        conversationId: conversationId === null ? null : String(conversationId),
      })
    else if (isPhone() && conversationId !== null) await removeAllDelivered()
  })

export const setAppInForeground = (inForeground: boolean): Promise<void> =>
  quietly(async () => {
    if (keepsShown()) await NotificationState.setAppInForeground({ inForeground })
  })

/** The chat whose notification started the app on Android; told once. */
export async function takePendingConversation(): Promise<string | null> {
  if (!keepsShown()) return null
  try {
    return (await NotificationState.consumePendingOpenConversation()).conversationId || null
  } catch {
    return null
  }
}

/** Asks only when the user has not answered yet. */
export const mayNotify = async (): Promise<boolean> =>
  (await PushNotifications.requestPermissions()).receive === 'granted'

/** Asks for the permission and, once it is given, registers this device with the push service. */
export async function registerForPush(
  onToken: (token: string) => void,
  onError: (error: unknown) => void,
): Promise<void> {
  if (!(await mayNotify())) return
  await PushNotifications.addListener('registration', ({ value }) => onToken(value))
  await PushNotifications.addListener('registrationError', onError)
  await PushNotifications.register()
}

export function listenForNotifications(on: {
  received: (data: PushData) => void
  tapped: (conversationId: string) => void
}): void {
  if (keepsShown())
    listenTo(() =>
      NotificationState.addListener(
        'openConversation',
        ({ conversationId }) => conversationId && on.tapped(conversationId),
      ),
    )
  listenTo(() =>
    PushNotifications.addListener('pushNotificationReceived', ({ data }) =>
      on.received((data ?? {}) as PushData),
    ),
  )
  listenTo(() =>
    PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) => {
      const { conversation_id: id } = (notification.data ?? {}) as PushData
      if (id) on.tapped(String(id))
    }),
  )
}
