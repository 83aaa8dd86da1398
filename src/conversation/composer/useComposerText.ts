import { computed, ref, watch } from 'vue'
import { useComposerStore } from './composerStore'

/** What the field shows: the chat's draft or, while a message is edited, its text. The store has it at every keystroke. */
export function useComposerText(conversationId: number) {
  const composer = useComposerStore()
  const editTarget = computed(() => composer.getEditTarget(conversationId))
  const stored = computed(() =>
    editTarget.value ? composer.getEditText(conversationId) : composer.getDraft(conversationId),
  )
  const text = ref(stored.value)

  function setText(value: string): void {
    text.value = value
    if (editTarget.value) composer.setEditText(conversationId, value)
    else composer.setDraft(conversationId, value)
  }

  // Another message is edited, or a text comes back that could not be sent. Blanks are kept only here: no draft is stored
  // for them.
  watch(stored, (next) => {
    if (next || text.value.trim()) text.value = next
  })

  return { text, setText, editTarget }
}
