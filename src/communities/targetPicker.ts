import type { InjectionKey, Ref } from 'vue'

/** While chats are chosen to send something to, the channels of communities can be chosen as well. */
export interface TargetPicker {
  active: Readonly<Ref<boolean>>
  selectedIds: Readonly<Ref<readonly number[]>>
  /** Takes a conversation in, or out again. */
  toggle: (conversationId: number) => void
  cancel: () => void
}

export const targetPicker: InjectionKey<TargetPicker> = Symbol('targetPicker')
