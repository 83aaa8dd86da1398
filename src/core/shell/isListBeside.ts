import { onScopeDispose, readonly, ref, type Ref } from 'vue'

const wide = () => matchMedia('(min-width: 900px)')

/** The chat list stands beside the open chat, not under it. */
export const isListBeside = (): boolean => wide().matches

/** The same for what is drawn: a tablet may be turned. */
export function useListBeside(): Readonly<Ref<boolean>> {
  const media = wide()
  const isBeside = ref(media.matches)
  const update = () => (isBeside.value = media.matches)
  media.addEventListener('change', update)
  onScopeDispose(() => media.removeEventListener('change', update))
  return readonly(isBeside)
}
