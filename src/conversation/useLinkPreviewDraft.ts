// The page behind the first address in what is being written, and what the message that goes out says of it.
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { chatApi } from '@/core/session/http'
import type { LinkPreview } from '@/data/types'
import { normalizeLinkPreview } from '@/data/wireMessage'

const pauseMs = 600

export const firstAddress = (text: string): string => /https?:\/\/[^\s<>"']+/i.exec(text)?.[0] ?? ''

/** An address alone asks the service to look the page up itself. */
const onlyAddress = (url: string): LinkPreview => ({ url, telegram: null })

export function useLinkPreviewDraft(text: () => string) {
  const preview = shallowRef<LinkPreview | null>(null)
  const isLoading = ref(false)
  const dismissed = ref(false)
  const attemptedUrl = ref('')
  let shownUrl = ''
  /** Whose answer is awaited, or has come */
  let askedUrl = ''
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function hold(found: LinkPreview | null, url = found?.url ?? ''): void {
    preview.value = found
    shownUrl = url
  }

  /** Everything as before the first word. */
  function reset(known: LinkPreview | null = null): void {
    clearTimeout(timer)
    hold(known)
    attemptedUrl.value = askedUrl = shownUrl
    dismissed.value = isLoading.value = false
  }

  watch(
    text,
    (written) => {
      clearTimeout(timer)
      const url = firstAddress(written)
      if (!url) {
        hold(null)
        askedUrl = ''
        dismissed.value = isLoading.value = false
      } else if (url !== shownUrl) {
        dismissed.value = false
        attemptedUrl.value = url
        timer = setTimeout(() => void ask(url), pauseMs)
      }
    },
    { immediate: true },
  )

  async function ask(url: string): Promise<void> {
    if (url === askedUrl && preview.value) return
    askedUrl = url
    isLoading.value = true
    const answer = await chatApi.get('/v1/chat/link-preview', { params: { url } }).catch(() => null)
    if (askedUrl !== url) return
    const found = normalizeLinkPreview(answer?.data)
    if (found?.title || found?.image) hold(found, url)
    else hold(null)
    isLoading.value = false
  }

  /** Null: the message shall have none. Undefined: there is nothing to say about it. */
  function resolveForSend(): LinkPreview | null | undefined {
    if (dismissed.value) return null
    return preview.value ?? (attemptedUrl.value ? onlyAddress(attemptedUrl.value) : undefined)
  }

  return {
    preview,
    isLoading,
    dismissed,
    attemptedUrl,
    visible: computed(() => !dismissed.value && (isLoading.value || preview.value !== null)),
    dismiss: (): void => void (dismissed.value = true),
    reset: (): void => reset(),
    /** For a message that is edited. */
    prefill: (known: LinkPreview): void => reset(known),
    resolveForSend,
    /** Without its link a text loses the preview, too; with another one it gets another. */
    resolveForEdit(edited: string): LinkPreview | null {
      const url = firstAddress(edited)
      if (!url) return null
      return url === shownUrl ? (resolveForSend() ?? null) : onlyAddress(url)
    },
  }
}
