/** The chat list stands beside the open chat, not under it. */
export const isListBeside = (): boolean => matchMedia('(min-width: 900px)').matches
