// Reads a code for whatever screen asks: on a phone with its own scanner, in a browser with WebQrScannerModal, which the
// screen has to show.
import { isPhone } from '@/core/platform/device'
import { scanNatively } from '@/core/platform/barcodeScanner'
import { parseScannedQr, type ScannedQr } from './parseScannedQr'

export const scanInstructions = 'Наведите камеру на QR-код'

let settle: ((text: string | null) => void) | null = null

/** Ends the scan that waits, with what was read or with nothing. */
export function resolveWebQrScan(text: string | null): void {
  settle?.(text)
  settle = null
}

/** Fails when a phone's scanner does not start. */
export async function scanQrCode(): Promise<ScannedQr> {
  resolveWebQrScan(null) // a screen that has gone away must not wait for ever
  const text = isPhone()
    ? await scanNatively(scanInstructions)
    : await new Promise<string | null>((resolve) => (settle = resolve))
  return text ? parseScannedQr(text) : { kind: 'cancelled' }
}
