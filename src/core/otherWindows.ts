// The service has no event for everything that its user changes. The window where it happens tells those beside it.

const windows = new BroadcastChannel('parlivo-changes')

export const tellOtherWindows = (): void => windows.postMessage(null)

/** Answers how to stop. */
export function onChangeInOtherWindow(callback: () => void): () => void {
  windows.addEventListener('message', callback)
  return () => windows.removeEventListener('message', callback)
}
