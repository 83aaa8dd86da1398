import { toast as show } from '@/core/ui/toast'

/** A notice of the panels that open beside a chat */
export const toast = (text: string): void => show(text, 2000)
