// Finds QR codes in what the camera sees: the browser's own reader where there is one, else a small one of ours to load.
interface Reader {
  detect(source: CanvasImageSource): Promise<{ rawValue: string }[]>
}
interface ReaderClass {
  new (options: { formats: string[] }): Reader
  getSupportedFormats(): Promise<string[]>
}

async function createReader(): Promise<Reader> {
  const { BarcodeDetector: own } = globalThis as { BarcodeDetector?: ReaderClass }
  const canRead = await own?.getSupportedFormats().catch(() => [] as string[])
  if (own && canRead?.includes('qr_code')) return new own({ formats: ['qr_code'] })
  const { BarcodeDetector } = await import('qr/decode.js')
  return new BarcodeDetector({ formats: ['qr_code'] }) as unknown as Reader
}

const pauseMs = 120

/** Calls back once, with the first code that comes into sight. Aborting the signal ends the search. */
export async function readCodes(
  video: HTMLVideoElement,
  signal: AbortSignal,
  found: (text: string) => void,
): Promise<void> {
  const reader = await createReader()
  while (!signal.aborted) {
    const [code] = video.videoWidth ? await reader.detect(video).catch(() => []) : []
    if (signal.aborted) return
    if (code?.rawValue) return found(code.rawValue)
    await new Promise((resolve) => setTimeout(resolve, pauseMs))
  }
}
