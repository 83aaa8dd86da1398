import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { tellMissing, waitForLine } from '../lateFiles'

const longestPauseMs = 10_000

/** Those that have come, by what has loaded them */
const loaded = new WeakMap<AsyncComponentLoader, Component>()

/**
 * For what the first screen does not show: its code is loaded when it is needed, and asked for again while the line is
 * bad. One that has failed would stay empty for as long as its page is open.
 *
 * `<script setup>` makes a new one for each component, and that begins empty. What is seen together with its owner takes
 * its loader from outside: it is there at once from the second time on.
 */
export function lateComponent<T extends Component>(loader: AsyncComponentLoader<T>): T {
  const known = loaded.get(loader) as T | undefined
  if (known) return known
  const component: T = defineAsyncComponent({
    async loader() {
      const found = await loader()
      loaded.set(loader, component)
      return found
    },
    onError(_error, retry, _fail, attempts) {
      // And once more when the line has had time to come back: some browsers ask for it only after a reload.
      if (attempts === 1 || attempts === 4) void tellMissing()
      // Ever less often: a new version may have taken it for good.
      void waitForLine(Math.min(500 * 2 ** attempts, longestPauseMs)).then(retry)
    },
  })
  return component
}
