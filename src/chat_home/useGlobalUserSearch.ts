// People beyond the own chats, by what is typed in the search field.
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { searchUsers, type ContactEntry } from '@/contacts/contactsApi'

const quietMs = 350
const shortestQuery = 2

export function useGlobalUserSearch(query: () => string, isEnabled: () => boolean) {
  /** They stay until the next answer replaces them. */
  const results = shallowRef<ContactEntry[]>([])
  const isLoading = ref(false)
  let latest = Symbol()
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  async function search(text: string): Promise<void> {
    const mine = (latest = Symbol())
    isLoading.value = true
    const found = await searchUsers(text).catch(() => [])
    if (latest !== mine) return
    results.value = found
    isLoading.value = false
  }

  watch(
    () => (isEnabled() ? query().trim() : ''),
    (text) => {
      clearTimeout(timer)
      latest = Symbol()
      if (text.length >= shortestQuery) {
        timer = setTimeout(search, quietMs, text)
        return
      }
      results.value = []
      isLoading.value = false
    },
    { immediate: true },
  )

  return { results, isLoading }
}
