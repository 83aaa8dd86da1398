import { ref, watch } from 'vue'
import type { Message } from '@/data/types'
import { requestTranscription } from '@/messages/repository/messages'

/** The words of a voice note. They are asked for when somebody opens them, and come by event when they take time. */
export function useTranscript(message: () => Message) {
  const isOpen = ref(false)
  const isPending = ref(false)
  watch(
    () => message().transcript,
    (transcript) => transcript && (isPending.value = false),
  )

  async function toggle(): Promise<void> {
    isOpen.value = !isOpen.value
    const { conversationId, id, transcript } = message()
    if (!isOpen.value || transcript || isPending.value) return
    isPending.value = true
    const state = await requestTranscription(conversationId, id)
    // "Ready" without words: there is nothing to wait for.
    if (state !== 'pending') isPending.value = false
  }

  return { isOpen, isPending, toggle }
}
