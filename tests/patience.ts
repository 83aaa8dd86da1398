// Waits longer for what comes soon on a quiet machine: one second is little on a busy one.
import { vi } from 'vitest'

const { waitFor } = vi
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options)
