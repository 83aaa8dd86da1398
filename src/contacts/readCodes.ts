// Finds QR codes in what the camera sees: with the browser's own reader where there is one, else with one to load, which
// also reads codes that are held askew.
interface Reader {
  detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]>
}
interface ReaderClass {
  new (options: { formats: string[] }): Reader
  getSupportedFormats(): Promise<string[]>
}

async function createReader(): Promise<Reader> {
  const { BarcodeDetector: own } = globalThis as { BarcodeDetector?: ReaderClass }
  const canRead = await own?.getSupportedFormats().catch(() => [] as string[])
  if (own && canRead?.includes('qr_code')) return new own({ formats: ['qr_code'] })
  return loadReader()
}

async function loadReader(): Promise<Reader> {
  const [{ prepareZXingModule, readBarcodes }, { default: wasm }] = await Promise.all([
    import('zxing-wasm/reader'),
    import('zxing-wasm/reader/zxing_reader.wasm?url'),
  ])
  prepareZXingModule({ overrides: { locateFile: () => wasm } })
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  return {
    async detect(video) {
      const { videoWidth: width, videoHeight: height } = video
      Object.assign(canvas, { width, height })
      context.drawImage(video, 0, 0)
      const codes = await readBarcodes(context.getImageData(0, 0, width, height), { formats: ['QRCode'] })
      return codes.map(({ text }) => ({ rawValue: text }))
    },
  }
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
