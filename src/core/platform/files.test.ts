/*
 * Replaces the phone's file system with a map of binary strings and checks that deviceFiles joins
 * its pieces without loss.
 */
import { expect, it, vi } from 'vitest'

const written = vi.hoisted(() => new Map<string, string>())
vi.mock('./device', () => ({ isPhone: () => true }))
vi.mock('@capacitor/filesystem', () => ({
  Directory: { Data: 'DATA' },
  Filesystem: {
    writeFile: async ({ path, data }: { path: string; data: string }) => void written.set(path, atob(data)),
    appendFile: async ({ path, data }: { path: string; data: string }) =>
      void written.set(path, written.get(path) + atob(data)),
  },
}))

it('writes a large file piece by piece, with every byte in its place', async () => {
  const { deviceFiles } = await import('./files')
  // At 786,432 bytes a piece this takes one write and two appends, the last of 427,137 bytes. The
  // pattern repeats every 251 bytes, which does not divide a piece, so swapped pieces would show.
  const bytes = Uint8Array.from({ length: 2_000_001 }, (_, index) => (index * 7919) % 251)
  await deviceFiles()?.write('a/b.mp4', new Blob([bytes]))
  const content = written.get('a/b.mp4') ?? ''
  expect(content).toHaveLength(bytes.length)
  expect(bytes.findIndex((byte, index) => byte !== content.charCodeAt(index))).toBe(-1)
})
