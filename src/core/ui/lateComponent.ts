import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { t } from '../i18n'
import { loadNewVersion } from '../newVersion'
import { toast } from './toast'

/**
 * For what the first screen does not show: its code is loaded when it is needed, and asked for again while the line is
 * bad. One that has failed would stay empty for as long as its page is open.
 */
export const lateComponent = <T extends Component>(loader: AsyncComponentLoader<T>): T =>
  defineAsyncComponent({
    loader,
    async onError(_error, retry, _fail, attempts) {
      if (await loadNewVersion()) return
      if (attempts === 1) toast(t('messenger.connectivity.noNetwork'))
      setTimeout(retry, Math.min(attempts, 10) * 1000)
    },
  })
