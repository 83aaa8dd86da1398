// One call and one voice room for a person: who talks in another window or on another device is heard there alone.
import { computed, ref, watch } from 'vue'
import { t } from '@/core/i18n'
import { ownCall } from '@/core/onCall'
import { toast } from '@/core/ui/toast'
import { fetchCallHistory } from './callHistoryStore'

export function createCallElsewhere() {
  /** Of the call that the service says was answered elsewhere */
  const id = ref<string | null>(null)
  const isElsewhere = computed(() => ownCall.isElsewhere.value || id.value !== null)
  const end = () => void (id.value = null)
  watch(ownCall.isElsewhere, (isOn) => void (isOn || end()), { flush: 'sync' }) // that window knows it first

  /** This device may have missed the end. Answers whether the call goes on. */
  async function lookAgain(): Promise<boolean> {
    const asked = id.value
    if (!asked || ownCall.isElsewhere.value) return isElsewhere.value
    const { items } = await fetchCallHistory({ limit: 20 }).catch(() => ({ items: [] }))
    if (id.value === asked && items.some(({ call_id, ended_at }) => call_id === String(asked) && ended_at))
      end()
    return isElsewhere.value
  }

  return {
    isElsewhere,
    lookAgain,
    begin: (callId: string | null): void => void (id.value = callId),
    end: (callId: string | undefined): void => void (callId === id.value && end()),
    /** For a tap that would call somebody or join a room: tells why nothing happens. */
    isRefused(): boolean {
      if (!isElsewhere.value) return false
      toast(t('calls.elsewhere'))
      void lookAgain()
      return true
    },
  }
}
