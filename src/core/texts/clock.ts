import { computed, readonly, ref } from 'vue'

const now = ref(0)

/** Changes with every minute. What is written by the time reads it or `today`, and is written anew with them. */
export const minute = readonly(now)
/** Changes at midnight, and after a journey to another time zone. */
export const today = computed(
  () => `${new Date(now.value).toDateString()}, ${new Intl.DateTimeFormat().resolvedOptions().timeZone}`,
)
/** For what is made of local times and kept: it is made anew when `today` changes. */
export const keptToday = <Kept>(make: () => Kept) => computed(() => (void today.value, make()))

let timer: ReturnType<typeof setTimeout> | undefined
function look(): void {
  clearTimeout(timer)
  now.value = Date.now()
  timer = setTimeout(look, 60_000 - (now.value % 60_000))
}
look()
// Timers stand still while a device sleeps.
globalThis.document?.addEventListener('visibilitychange', look)
