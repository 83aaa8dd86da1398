// The phone's own reader of codes, in full screen. Its package is there for the native side alone: what it has for the
// page is a browser's reader, which would come along.
import { registerPlugin } from '@capacitor/core'

interface BarcodeScannerPlugin {
  /** iOS refuses when one of them is missing. */
  scanBarcode(options: {
    hint: number
    scanInstructions: string
    scanButton: boolean
    cameraDirection: number
    scanOrientation: number
  }): Promise<{ ScanResult: string }>
}

const everyFormat = 17
const backCamera = 1
const anyOrientation = 3
const cancelled = 'OS-PLUG-BARC-0006'
const scanner = registerPlugin<BarcodeScannerPlugin>('CapacitorBarcodeScanner')

/** What the code says; an empty text when its user backs out. */
export async function scanNatively(instructions: string): Promise<string> {
  try {
    const { ScanResult: text } = await scanner.scanBarcode({
      hint: everyFormat,
      scanInstructions: instructions,
      scanButton: false,
      cameraDirection: backCamera,
      scanOrientation: anyOrientation,
    })
    return text.trim()
  } catch (error) {
    if ((error as { code?: string }).code === cancelled) return ''
    throw error
  }
}
