import { readonly, ref } from 'vue'

const day = ref('')

/** Changes at midnight. What shows a time of today as a time and an older one as a date reads it. */
export const today = readonly(day)

function turn(): void {
  const now = new Date()
  day.value = now.toDateString()
  const midnight = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1)
  setTimeout(turn, midnight.getTime() - now.getTime())
}
turn()
