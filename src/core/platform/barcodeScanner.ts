// The phone's own reader of codes, in full screen. Its package is there for the native side alone: what it has for the
// page is a browser's reader, which would come along.
import { registerPlugin } from '@capacitor/core'

interface BarcodeScannerPlugin {
  scanBarcode(options: { hint: number; scanInstructions: string; scanButton: boolean }): Promise<{
    ScanResult?: string
  }>
}

const everyFormat = 17
const scanner = registerPlugin<BarcodeScannerPlugin>('CapacitorBarcodeScanner')

/** What the code says; an empty text when its user backs out. */
export async function scanNatively(instructions: string): Promise<string> {
  const { ScanResult: text } = await scanner.scanBarcode({
    hint: everyFormat,
    scanInstructions: instructions,
    scanButton: false,
  })
  return text?.trim() ?? ''
}
