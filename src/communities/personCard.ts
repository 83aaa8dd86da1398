import { shallowRef, type Component } from 'vue'

/** Shows one person over the panel of a community: `userId`, `name`, `close`. It lies in a higher folder, and the start-up fills it in. */
export const personCard = shallowRef<Component | null>(null)
