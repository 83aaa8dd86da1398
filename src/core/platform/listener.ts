import type { PluginListenerHandle } from '@capacitor/core'

/**
 * A plugin attaches its listeners asynchronously. This answers at once with the way to take one back, which also works
 * while it is still being attached. A listener that cannot be attached is left out.
 */
export function listenTo(attach: () => Promise<PluginListenerHandle>): () => void {
  const handle = attach().catch(() => null)
  return () => void handle.then((attached) => attached?.remove())
}
