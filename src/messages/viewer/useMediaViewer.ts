// The one viewer of pictures and videos. Any screen opens it here; MediaViewerModal, which the screen also holds, shows it.
import { effectScope, readonly, ref, shallowReadonly, shallowRef } from 'vue'
import { useHistoryBackClose } from '@/core/navigation/overlayBack'
import type { GalleryItem } from '../mediaSources'

/** A picture that belongs to no message has only its key and its media id. */
export type ViewerItem = Pick<GalleryItem, 'key'> & Partial<GalleryItem>

export interface GalleryContext {
  readonly hasMoreOlder: boolean
  /** Brings older items and hands the longer list to `updateItems`. */
  expandOlder: () => Promise<void>
}

const isOpen = ref(false)
const items = shallowRef<readonly ViewerItem[]>([])
const shownKey = ref<string | null>(null)
const galleryContext = shallowRef<GalleryContext | null>(null)
let openings = 0

function open(list: readonly ViewerItem[], index = 0, context: GalleryContext | null = null): void {
  const shown = list[Math.min(Math.max(index, 0), list.length - 1)]
  if (!shown) return
  openings += 1
  items.value = list
  shownKey.value = shown.key
  galleryContext.value = context
  isOpen.value = true
}

/**
 * Replaces the list of the open viewer without moving it from what it shows. `fallbackKey` names the item to go to when
 * that is no longer in the list.
 */
function updateItems(list: readonly ViewerItem[], fallbackKey?: string): void {
  if (!isOpen.value) return
  const has = (key: string | null | undefined) => list.some((item) => item.key === key)
  if (!has(shownKey.value)) shownKey.value = (has(fallbackKey) ? fallbackKey : list[0]?.key) ?? null
  items.value = list
}

function show(item: ViewerItem): void {
  shownKey.value = item.key
}

function close(): void {
  isOpen.value = false
  items.value = []
  shownKey.value = null
  galleryContext.value = null
}

// Back closes the viewer, whichever screen it was opened from.
effectScope(true).run(() => useHistoryBackClose(isOpen, close))

const viewer = {
  isOpen: readonly(isOpen),
  items: shallowReadonly(items),
  shownKey: readonly(shownKey),
  galleryContext: shallowReadonly(galleryContext),
  open,
  updateItems,
  show,
  close,
  /** Changes with every opening: whoever finishes work for an earlier one drops it. */
  getOpenSession: (): number => openings,
}

export const useMediaViewer = () => viewer
