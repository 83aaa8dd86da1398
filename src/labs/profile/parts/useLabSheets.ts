// Which of the two Steam sheets is open: the chips open them, the page draws them.
import { readonly, ref } from 'vue'

export type LabSheet = 'games' | 'showcase'

const openSheet = ref<LabSheet | null>(null)

export const useLabSheets = () => ({
  openSheet: readonly(openSheet),
  open: (sheet: LabSheet) => void (openSheet.value = sheet),
  close: () => void (openSheet.value = null),
  isOpen: (sheet: LabSheet) => openSheet.value === sheet,
  /** A state of the lab may begin with an open sheet. */
  syncFromState: (sheet: LabSheet | null) => void (openSheet.value = sheet),
})

/** The chips name the sheet that they open. */
export const labSheetIds = { games: 'lab-games-sheet', showcase: 'lab-showcase-sheet' } as const
