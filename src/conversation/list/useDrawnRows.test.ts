/*
 * Without an outer window height the row count must come from the screen's height, or a new list
 * would start with no rows.
 */
import { ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { sampleMessage } from '@/data/sampleRecords'
import { messageRows } from './messageRows'
import { useDrawnRows } from './useDrawnRows'

it('draws a chat also in a tab behind, whose window has no height yet', () => {
  vi.stubGlobal('outerHeight', 0)
  const rows = messageRows([sampleMessage({ id: 1 })])
  const { drawn } = useDrawnRows(() => rows, ref(null), ref(null), ref(null))
  expect(drawn.value).toEqual(rows)
})
