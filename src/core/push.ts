// Notifications of new messages on phones: whom the service sends them to, and what a tap on one opens.
import { isAppInForeground, setAppForegroundFlag } from './foreground'
import { useMessenger } from './messenger'
import { deviceId, isPhone, platform } from './platform/device'
import { isActive, onActiveChange } from './platform/lifecycle'
import {
  clearAllNotifications,
  clearConversationNotifications,
  listenForNotifications,
  registerForPush,
  setActiveConversation,
  setAppInForeground,
  takePendingConversation,
} from './platform/push'
import { closeOverlays } from './navigation/overlayBack'
import { router } from './navigation/router'
import { holdSession } from './session/generation'
import { authHttp } from './session/http'
import { sendLast } from './session/request'

let token: string | null = null
let activeConversation: number | null = null
const openedFromPush = new Set<number>()
let listening = false
let asked = false
/** The service could not be told whose device this is. */
let isUntold = false

async function postDeviceToken(value: string): Promise<void> {
  const holds = holdSession()
  isUntold = false
  try {
    const body = { token: value, platform: platform(), device_id: await deviceId() }
    await authHttp.post('/v1/users/device-token', body)
  } catch (error) {
    console.error('[Push] token registration failed:', error)
    isUntold = holds()
  }
}

/** Tells the service whose device this is now that a session has started. The first one is asked for the permission. */
export async function registerPushTokenForSession(): Promise<void> {
  if (token) return postDeviceToken(token)
  if (asked || !isPhone()) return
  asked = true
  const onError = (error: unknown) => console.error('[Push] registration error:', error)
  await registerForPush((value) => {
    token = value
    void postDeviceToken(value)
    void setActiveConversation(activeConversation) // before, iOS takes no notification away
  }, onError).catch(onError)
}

/**
 * The service sends nothing here any more for the user of this access token; answers its status. The next user of the device
 * gets the same push token.
 */
export const unregisterCurrentPushToken = async (accessToken: string): Promise<number> =>
  token ? sendLast('DELETE', '/v1/users/device-token', { token }, accessToken) : 0

export async function clearAllNativeNotifications(): Promise<void> {
  isUntold = false
  activeConversation = null
  await clearAllNotifications()
}

/** The conversation on screen, or null: its notifications are not worth showing. */
export function setActiveNotificationConversation(conversationId: number | null): void {
  activeConversation = conversationId
  void setActiveConversation(conversationId)
}

/** True once after a tap on a notification led to this conversation: then it is worth asking the server again. */
export const consumeOpenedFromPush = (conversationId: number): boolean =>
  openedFromPush.delete(conversationId)

function isOnScreen(conversationId: string): boolean {
  const { name, params } = router.currentRoute.value
  return name === 'messenger-conversation' && params.conversationId === conversationId
}

export async function openConversationFromPush(conversationId: string): Promise<void> {
  const id = Number(conversationId)
  if (!Number.isFinite(id) || id <= 0) return
  openedFromPush.add(id)
  void clearConversationNotifications(id)

  const messenger = await useMessenger().catch(() => undefined)
  const isRunning = (await messenger?.prepareThread(id)) === true
  await router.isReady()
  closeOverlays()
  if (isRunning && isOnScreen(conversationId)) {
    openedFromPush.delete(id)
    if (await messenger?.loadThread(id)) await messenger?.markRead(id)
    return
  }
  await router.push({ name: 'messenger-conversation', params: { conversationId } })
  // Another page kept the user. The chat's new messages are waiting for this load.
  if (isRunning && !isOnScreen(conversationId)) await messenger?.loadThread(id)
}

function reportForeground(active: boolean): void {
  setAppForegroundFlag(active)
  void setAppInForeground(active)
  if (active && isUntold) void registerPushTokenForSession()
}

/** Follows the app's state and the notifications from now on; once per launch, on phones only. */
export function listenForPushes(): void {
  if (listening || !isPhone()) return
  listening = true
  isActive().then(reportForeground, () => {})
  onActiveChange(reportForeground)
  listenForNotifications({
    received({ conversation_id: id }) {
      if (isAppInForeground() && id && Number(id) === activeConversation)
        void clearConversationNotifications(activeConversation)
    },
    tapped: (id) => void openConversationFromPush(id),
  })
}

/** Once the session has started at launch: the chat whose notification began it all. */
export async function openPendingConversation(): Promise<void> {
  const pending = await takePendingConversation()
  if (pending) await openConversationFromPush(pending)
}
