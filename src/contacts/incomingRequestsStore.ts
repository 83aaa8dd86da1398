// Who wants to be a contact. Those that the user left as they are stay out of sight on this device.
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { parsed } from '@/core/json'
import { readValue, removeValue, writeValue } from '@/core/platform/keyValueStore'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { isOutage } from '@/data/chatTransport'
import { tryAgainWhileConnected } from '@/data/realtime/tryAgain'
import { listOf } from '@/data/wireFields'
import { listIncomingContactRequests, type IncomingContactRequest } from './contactsApi'

const key = 'messenger_incoming_contacts_dismissed_v1'

export const useIncomingContactRequestsStore = defineStore('messenger-incoming-contact-requests', () => {
  const items = shallowRef<IncomingContactRequest[]>([])
  const dismissed = shallowRef<ReadonlySet<number>>(new Set())
  const isLoaded = ref(false)
  /** Counts how often somebody was led to them. */
  const lookedFor = ref(0)
  const visibleItems = computed(() => items.value.filter(({ request }) => !dismissed.value.has(request.id)))

  /** Once, before anything is read from it or written to it. */
  let reading: Promise<void> | undefined
  const readDismissed = (): Promise<void> =>
    (reading ??= readValue(key).then((stored) => {
      const ids = listOf(parsed(stored)).map(Number)
      dismissed.value = new Set(ids.filter(Number.isFinite))
    }))

  // Left as they are in another window, they are out of sight here, too.
  addEventListener('storage', (change) => {
    if (change.key !== key) return
    reading = undefined
    void readDismissed()
  })

  function keep(ids: ReadonlySet<number>): void {
    dismissed.value = ids
    void writeValue(key, JSON.stringify([...ids]))
  }

  let latest = Symbol()
  const retry = () => void refresh().catch(() => {})
  /** Calls at the same moment are one request. */
  let beginning: Promise<void> | undefined
  /** Fails as the request does; what was there stays. After an outage of the service it is asked again. */
  const refresh = (): Promise<void> => (beginning ??= ask())
  async function ask(): Promise<void> {
    const mine = (latest = Symbol())
    const holds = holdSession()
    await readDismissed()
    beginning = undefined
    const answer = await listIncomingContactRequests().catch((error) => {
      if (isOutage(error)) tryAgainWhileConnected(retry)
      throw error
    })
    if (!holds() || latest !== mine) return
    items.value = answer
    isLoaded.value = true
    const listed = new Set(answer.map(({ request }) => request.id))
    const left = [...dismissed.value].filter((id) => listed.has(id))
    if (left.length < dismissed.value.size) keep(new Set(left))
  }

  /** The shell and the contacts want them at the same time. */
  let loading: Promise<void> | undefined
  async function ensureLoaded(): Promise<void> {
    if (!isLoaded.value) await (loading ??= refresh().finally(() => (loading = undefined)))
  }

  onUserDataReset(() => {
    latest = Symbol()
    reading = beginning = loading = undefined
    items.value = []
    dismissed.value = new Set()
    void removeValue(key)
    isLoaded.value = false
  })

  return {
    visibleItems,
    visibleCount: computed(() => visibleItems.value.length),
    isLoaded,
    lookedFor,
    show: (): void => void (lookedFor.value += 1),
    refresh,
    ensureLoaded,
    async dismiss(requestId: number): Promise<void> {
      await readDismissed()
      keep(new Set(dismissed.value).add(requestId))
    },
  }
})
