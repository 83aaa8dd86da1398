// What other apps share into this one, until its user has chosen who gets it.
import { shallowRef } from 'vue'
import type { Router } from 'vue-router'
import type { SharedFile } from '@/conversation/composer/composerStore'
import { closeOverlays } from '@/core/navigation/overlayBack'
import { isPhone } from '@/core/platform/device'
import { onActiveChange } from '@/core/platform/lifecycle'
import { listenTo } from '@/core/platform/listener'
import { Share } from '@/core/platform/share'
import { onUserDataReset } from '@/core/userDataReset'
import { pendingPostShare } from '@/messages/pendingPostShare'

export const pendingSharedText = shallowRef<string | null>(null)
export const pendingSharedFiles = shallowRef<SharedFile[]>([])

export function forgetShared(): void {
  pendingSharedText.value = null
  pendingSharedFiles.value = []
}
onUserDataReset(forgetShared)

export function installShareIntakeListeners(router: Router): void {
  if (!isPhone()) return
  // A share with both text and files comes in two parts. For another one its user has been in another app.
  let isNew = true
  onActiveChange((isActive) => (isNew ||= !isActive))
  const receive = async (text?: string, files: SharedFile[] = []) => {
    if (!text && !files.length) return
    if (isNew) {
      // What was not sent before must not go along, or instead.
      forgetShared()
      pendingPostShare.value = null
      closeOverlays()
    }
    isNew = false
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
