// Sticker packs: those the user has, with a copy on the device, and those that may be added.
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { preloadStickers } from '@/bubbles/preloadStickers'
import { createLoader } from '@/core/async'
import { messageOf } from '@/core/errors'
import { readLocalJson, writeLocal } from '@/core/localStore'
import { onLookAgain } from '@/core/platform/lifecycle'
import { isNetworkOnline } from '@/core/platform/network'
import { holdSession } from '@/core/session/generation'
import { onUserDataReset } from '@/core/userDataReset'
import { fieldsOf, listOf } from '@/data/wireFields'
import { clearStickerRecents } from '@/messages/stickerRecents'
import * as api from './stickerApi'
import type { StickerPack } from './stickerApi'

const storageKey = 'parlivo-sticker-packs-v1'

/**
 * The stored copy is checked for a numeric id and no further, as the rest is what this store wrote
 * itself.
 */
const readStored = (): StickerPack[] =>
  listOf(readLocalJson(storageKey)).filter(
    (pack): pack is StickerPack => typeof fieldsOf(pack)?.id === 'number',
  )

/** One record for each pack: a later one takes the place of the first. */
const byId = (packs: readonly StickerPack[]): StickerPack[] => [
  ...new Map(packs.map((pack) => [pack.id, pack])).values(),
]

export const useStickersStore = defineStore('stickers', () => {
  // Shallow, so a change must replace the array; altering a pack in place would update nothing on
  // screen.
  const packs = shallowRef<StickerPack[]>([])
  // Packs from the discover pages and from packForSticker. Their own `installed` flag may be out
  // of date, so readers get them through `discover`, which corrects it.
  const offered = shallowRef<StickerPack[]>([])
  const discoverEnded = ref(false)
  const isLoadingInstalled = ref(false)
  const isLoadingDiscover = ref(false)
  const installedLoaded = ref(false)
  const installingPackId = ref<number | null>(null)
  const error = ref<string | null>(null)
  // Where the next page starts. It is null both before the first page and after the last;
  // discoverEnded tells the two apart.
  let cursor: string | null = null

  const installedIds = computed(() => new Set(packs.value.map(({ id }) => id)))
  const discover = computed(() =>
    offered.value.map((pack) => {
      const installed = installedIds.value.has(pack.id)
      // Packs whose flag is right stay the same object; only the others are copied.
      return pack.installed === installed ? pack : { ...pack, installed }
    }),
  )

  const fail = (failure: unknown, code: string): void => void (error.value = messageOf(failure, code))

  // Shows the stored copy first and then replaces it with the service's list. Without a network it
  // stops after the copy and reports no error.
  const installed = createLoader(async (isCurrent) => {
    isLoadingInstalled.value = true
    error.value = null
    try {
      // The copy is read only while there are no packs in memory, so a later reload does not put
      // an older list back on screen.
      const stored = packs.value.length ? [] : readStored()
      if (stored.length) {
        packs.value = stored
        installedLoaded.value = true
      }
      if (!(await isNetworkOnline())) return
      const fetched = await api.fetchStickerPacks()
      // Overtaken by a newer load or by changeInstalled: this list may lack a pack that was just
      // added.
      if (!isCurrent()) return
      packs.value = fetched
      installedLoaded.value = true
      writeLocal(storageKey, JSON.stringify(fetched))
    } catch (failure) {
      // With packs already on screen a failed refresh stays silent; the error is for a user who
      // would see nothing.
      if (isCurrent() && !packs.value.length) fail(failure, 'load_failed')
    } finally {
      if (isCurrent()) isLoadingInstalled.value = false
    }
  })
  // Outdating the loader first keeps a request that is already on its way from overwriting the
  // change.
  function changeInstalled(next: StickerPack[]): void {
    installed.outdate()
    packs.value = next
  }

  /** Once, unless `force` asks for it again. */
  async function loadInstalled(force = false): Promise<void> {
    // Plain calls do nothing while a load runs or once there are packs, even if those came from
    // the stored copy. `force` goes ahead in both cases.
    if (force || !(isLoadingInstalled.value || installedLoaded.value)) await installed.load()
  }
  // No event tells what was added or removed on another device.
  onLookAgain(() => void (installedLoaded.value && loadInstalled(true)))

  async function loadDiscover(reset = false): Promise<void> {
    // Even a reset is ignored while a page is loading, so two answers cannot mix in the list or
    // the cursor.
    if (isLoadingDiscover.value || (discoverEnded.value && !reset)) return
    const holds = holdSession()
    isLoadingDiscover.value = true
    error.value = null
    try {
      const page = await api.fetchDiscoverStickerPacks(reset ? null : cursor)
      if (!holds()) return
      // A pack may be in the list already, through packForSticker for instance; byId keeps its
      // place and takes the newer record.
      offered.value = byId([...(reset ? [] : offered.value), ...page.packs])
      cursor = page.nextCursor
      discoverEnded.value = cursor === null
    } catch (failure) {
      if (holds()) fail(failure, 'load_failed')
    } finally {
      if (holds()) isLoadingDiscover.value = false
    }
  }

  // Wraps install and uninstall. It does not reject when the work fails: the failure goes into
  // `error`, and that is where callers have to look.
  async function change(packId: number, code: string, work: () => Promise<void>): Promise<void> {
    const holds = holdSession()
    installingPackId.value = packId
    try {
      await work()
    } catch (failure) {
      if (holds()) fail(failure, code)
    }
    // Another pack may have been started meanwhile and own the marker; only the pack that is still
    // named there clears it.
    if (holds() && installingPackId.value === packId) installingPackId.value = null
  }

  const install = (packId: number): Promise<void> =>
    change(packId, 'install_failed', async () => {
      // The service comes first: if it refuses, the lines below do not run and the local list is
      // untouched.
      await api.installStickerPack(packId)
      const pack = offered.value.find(({ id }) => id === packId)
      // Shows an offered pack as added at once. A pack that is not among the offered ones appears
      // with the reload on the next line.
      if (pack) changeInstalled(byId([...packs.value, { ...pack, installed: true }]))
      await loadInstalled(true)
    })

  const uninstall = (packId: number): Promise<void> =>
    change(packId, 'uninstall_failed', async () => {
      await api.uninstallStickerPack(packId)
      // Reads the packs after the request, so changes made in the meantime are kept.
      changeInstalled(packs.value.filter(({ id }) => id !== packId))
    })

  /** The pack that a sticker belongs to. Fails when it is not known and cannot be had. */
  async function packForSticker(mediaId: string): Promise<StickerPack> {
    // Looks through the user's own packs before the offered ones, so a pack in both is returned
    // from the user's list.
    const known = [...packs.value, ...discover.value].find(({ stickers }) =>
      stickers.some((sticker) => sticker.mediaId === mediaId),
    )
    if (known) return known
    const holds = holdSession()
    const pack = await api.fetchStickerPackBySticker(mediaId)
    // The caller still gets the pack, but it is not put into the lists of a user who has signed in
    // since.
    if (!holds()) return pack
    // Remembered so that the next question about any sticker of this pack needs no request.
    offered.value = byId([...offered.value, pack])
    if (pack.installed) packs.value = byId([...packs.value, pack])
    void preloadStickers([pack.thumbMediaId ?? '', ...pack.stickers.map((sticker) => sticker.mediaId)])
    return pack
  }

  onUserDataReset(() => {
    packs.value = offered.value = []
    cursor = null
    // The loading flags must be cleared here: a discover page that began in the old session no
    // longer touches its flag when it ends, and one left true would block loadDiscover.
    for (const state of [discoverEnded, isLoadingInstalled, isLoadingDiscover, installedLoaded])
      state.value = false
    error.value = installingPackId.value = null
    clearStickerRecents()
  })

  return {
    packs,
    discover,
    discoverEnded,
    isLoadingInstalled,
    isLoadingDiscover,
    installedLoaded,
    installingPackId,
    error,
    hasPacks: computed(() => packs.value.length > 0),
    loadInstalled,
    loadDiscover,
    install,
    uninstall,
    packForSticker,
  }
})
