// The page behind the first address in what is being written, and what the message that goes out says of it.
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { chatApi } from '@/core/session/http'
import { addressesIn } from '@/data/linkText'
import type { LinkPreview } from '@/data/types'
import { fieldsOf } from '@/data/wireFields'
import { normalizeLinkPreview } from '@/data/wireMessage'

const pauseMs = 600

export const firstAddress = (text: string): string => addressesIn(text)[0]?.url ?? ''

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
        return
      }
      attemptedUrl.value = url
      if (url !== askedUrl) askedUrl = '' // an answer for the address before is of no use
      if (url === shownUrl) isLoading.value = false
      else {
        dismissed.value = false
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
    // The address stays as it was written: by it the preview finds its part of a long text.
    const found = normalizeLinkPreview({ ...fieldsOf(answer?.data), url })
    if (found?.title || found?.image) hold(found, url)
    else hold(null)
    isLoading.value = false
  }

  /** Null: the message shall have none. Undefined: there is nothing to say about it. */
  function resolveForSend(): LinkPreview | null | undefined {
    if (dismissed.value) return null
    if (preview.value && shownUrl === attemptedUrl.value) return preview.value
    return attemptedUrl.value ? onlyAddress(attemptedUrl.value) : undefined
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
