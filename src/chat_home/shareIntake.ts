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
  const receive = async (text?: string, files: SharedFile[] = []) => {
    if (!text && !files.length) return
    // First: an open chat closes by itself when others are to be chosen, and its step back would end the choice.
    await router.push({ name: 'messenger' }).catch(() => {})
    if (text) pendingSharedText.value = text
    if (files.length) pendingSharedFiles.value = files
  }
  listenTo(() => Share.addListener('shareReceived', ({ text }) => receive(text)))
  listenTo(() => Share.addListener('shareFilesReceived', ({ files }) => receive(undefined, files)))

  // A share may have started the app, before anybody listened.
  void router.isReady().then(async () => {
    const text = await Share.getSharedText().catch(() => null)
    const files = await Share.getSharedFiles().catch(() => null)
    await receive(text?.text, files?.files)
  })
}
