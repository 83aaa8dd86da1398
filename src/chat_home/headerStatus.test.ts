/*
 * Runs `headerStatus` over a table of connection and list states and compares the joined text and
 * the busy flag, with the language fixed to English because the expected texts are literal.
 */
import { beforeEach, expect, it } from 'vitest'
import { translator } from '@/core/i18n'
import { headerStatus } from './headerStatus'

beforeEach(() => void (translator.locale.value = 'en'))

const connected = { isReady: true, isWsConnected: true, wsConnectionState: 'connected' } as const
const reconnecting = { ...connected, isWsConnected: false, wsConnectionState: 'reconnecting' } as const
const disconnected = { ...connected, isWsConnected: false, wsConnectionState: 'disconnected' } as const
const idle = { items: [], isLoading: false, isSyncing: false, pinError: null }

// In the last row `isLoading` adds nothing beside `isSyncing`, and the pin entry, not busy itself,
// leaves `isBusy` true because the other two are.
it.each([
  ['', false, connected, idle],
  ['Offline', false, disconnected, idle],
  ['Starting…', true, { ...reconnecting, isReady: false }, idle],
  ['Loading chats…', true, connected, { ...idle, isLoading: true }],
  [
    'Reconnecting… · You can pin up to 5 conversations · Syncing…',
    true,
    reconnecting,
    { ...idle, isLoading: true, isSyncing: true, pinError: 'pin_limit' },
  ],
])('says "%s"', (text, isBusy, runtime, conversations) => {
  expect(headerStatus(runtime, conversations)).toEqual({ text, isBusy })
})
