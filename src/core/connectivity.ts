// Finds out why the service cannot be reached: the device is offline, the service is down, or a VPN leads past it. One
// lost probe says nothing; a failure is shown once it was seen twice in a row.
import { readonly, ref } from 'vue'
import { abortAfter } from './async'
import { onLookAgain } from './platform/lifecycle'
import { settings } from './settings'

export type ConnectivityState = 'ok' | 'no_network' | 'service_down' | 'vpn'

const intervalMs = 10_000
const requestTimeoutMs = 8000
const failuresToShow = 2
const followUpMs = 2000
const afterReturnMs = 1500

const state = ref<ConnectivityState>('ok')
export const connectivityState = readonly(state)

let started = false
let equalFailures = 0
let lastFailure: ConnectivityState | null = null
let followUp: ReturnType<typeof setTimeout> | undefined

const probe = (address: string | URL, options?: RequestInit): Promise<Response> =>
  fetch(address, {
    method: 'HEAD',
    cache: 'no-store',
    signal: abortAfter(requestTimeoutMs),
    ...options,
  })

export async function probeServiceHealth(): Promise<'up' | 'degraded' | 'down'> {
  try {
    const { status } = await probe(new URL('/health', settings.chatApiBase))
    return status >= 500 ? 'degraded' : 'up'
  } catch {
    return 'down'
  }
}

/** Whether a site answers at all; without an address none does. */
export async function probeOutsideSite(address: string | null): Promise<boolean> {
  if (!address) return false
  try {
    await probe(address, { mode: 'no-cors' })
    return true
  } catch {
    return false
  }
}

async function classify(): Promise<ConnectivityState> {
  const health = await probeServiceHealth()
  if (health === 'up') return 'ok'
  if (health === 'degraded') return 'service_down'
  if (!navigator.onLine) return 'no_network'
  const { domesticProbeUrl, foreignProbeUrl } = settings
  // With nobody else to ask, the browser's word stands: the network is there.
  if (!domesticProbeUrl && !foreignProbeUrl) return 'service_down'
  const [home, abroad] = await Promise.all([
    probeOutsideSite(domesticProbeUrl),
    probeOutsideSite(foreignProbeUrl),
  ])
  return home ? 'service_down' : abroad ? 'vpn' : 'no_network'
}

function probeIn(ms: number): void {
  clearTimeout(followUp)
  followUp = setTimeout(() => void probeConnectivity(), ms)
}

export async function probeConnectivity(): Promise<void> {
  if (!started || document.hidden) return
  const found = await classify()
  if (found === 'ok') {
    equalFailures = 0
    lastFailure = null
    state.value = 'ok'
    return
  }
  equalFailures = found === lastFailure ? equalFailures + 1 : 1
  lastFailure = found
  if (equalFailures < failuresToShow) probeIn(followUpMs)
  else state.value = found
}

/** Watches for the life of the page, signed in or not. */
export function startConnectivityMonitor(): void {
  if (started) return
  started = true
  addEventListener('online', () => {
    equalFailures = 0
    void probeConnectivity()
  })
  addEventListener('offline', () => {
    equalFailures = failuresToShow
    state.value = 'no_network'
  })
  onLookAgain(() => {
    equalFailures = 0
    lastFailure = null
    probeIn(afterReturnMs)
  })
  void probeConnectivity()
  setInterval(() => void probeConnectivity(), intervalMs)
}
