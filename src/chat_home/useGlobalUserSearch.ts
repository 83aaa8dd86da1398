// People beyond the own chats, by what is typed in the search field.
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { searchUsers, type ContactEntry } from '@/contacts/contactsApi'

const quietMs = 350
const shortestQuery = 2

export function useGlobalUserSearch(query: () => string, isEnabled: () => boolean) {
  /** They stay until the next answer replaces them. */
  const results = shallowRef<ContactEntry[]>([])
  /** Also while it waits for more to be typed: until then nobody can say that there is nothing. */
  const isLoading = ref(false)
  const hasFailed = ref(false)
  let latest = Symbol()
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))
  const wanted = () => (isEnabled() ? query().trim() : '')

  async function search(): Promise<void> {
    const mine = (latest = Symbol())
    isLoading.value = true
    const found = await searchUsers(wanted()).catch(() => null)
    if (latest !== mine) return
    results.value = found ?? []
    hasFailed.value = !found
    isLoading.value = false
  }

  watch(
    wanted,
    (text) => {
      clearTimeout(timer)
      latest = Symbol()
      hasFailed.value = false
      isLoading.value = text.length >= shortestQuery
      if (isLoading.value) timer = setTimeout(search, quietMs)
      else results.value = []
    },
    { immediate: true },
  )

  return { results, isLoading, hasFailed, search }
}
