import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { tellMissing, waitForLine } from '../lateFiles'

const longestPauseMs = 10_000

/**
 * For what the first screen does not show: its code is loaded when it is needed, and asked for again while the line is
 * bad. One that has failed would stay empty for as long as its page is open.
 */
export const lateComponent = <T extends Component>(loader: AsyncComponentLoader<T>): T =>
  defineAsyncComponent({
    loader,
    onError(_error, retry, _fail, attempts) {
      // And once more when the line has had time to come back: some browsers ask for it only after a reload.
      if (attempts === 1 || attempts === 4) void tellMissing()
      // Ever less often: a new version may have taken it for good.
      void waitForLine(Math.min(500 * 2 ** attempts, longestPauseMs)).then(retry)
    },
  })
