// What other apps share into this one, until its user has chosen who gets it.
import { shallowRef } from 'vue'
import type { Router } from 'vue-router'
import type { SharedFile } from '@/conversation/composer/composerStore'
import { isPhone } from '@/core/platform/device'
import { listenTo } from '@/core/platform/listener'
import { Share } from '@/core/platform/share'
import { onUserDataReset } from '@/core/userDataReset'

export const pendingSharedText = shallowRef<string | null>(null)
export const pendingSharedFiles = shallowRef<SharedFile[]>([])

onUserDataReset(() => {
  pendingSharedText.value = null
  pendingSharedFiles.value = []
})

export function installShareIntakeListeners(router: Router): void {
  if (!isPhone()) return
  const receive = (text?: string, files: SharedFile[] = []) => {
    if (text) pendingSharedText.value = text
    if (files.length) pendingSharedFiles.value = files
    if (text || files.length) void router.push({ name: 'messenger' })
  }
  listenTo(() => Share.addListener('shareReceived', ({ text }) => receive(text)))
  listenTo(() => Share.addListener('shareFilesReceived', ({ files }) => receive(undefined, files)))

  // A share may have started the app, before anybody listened.
  void router.isReady().then(async () => {
    const text = await Share.getSharedText().catch(() => null)
    const files = await Share.getSharedFiles().catch(() => null)
    receive(text?.text, files?.files)
  })
}
