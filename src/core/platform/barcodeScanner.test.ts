/*
 * Runs scanNatively against a scanner that fails with whatever code `phone.code` holds, to show
 * that one code becomes an empty text and its neighbour is thrown on.
 */
import { expect, it, vi } from 'vitest'
import { scanNatively } from './barcodeScanner'

const phone = vi.hoisted(() => ({ code: '' }))
vi.mock('@capacitor/core', () => ({
  registerPlugin: () => ({
    scanBarcode: async () => {
      throw Object.assign(new Error('Could not scan'), { code: phone.code })
    },
  }),
}))

it('takes a scan that was broken off for no code, and lets every other refusal through', async () => {
  phone.code = 'OS-PLUG-BARC-0006'
  expect(await scanNatively('')).toBe('')
  phone.code = 'OS-PLUG-BARC-0007'
  await expect(scanNatively('')).rejects.toThrow('Could not scan')
})
