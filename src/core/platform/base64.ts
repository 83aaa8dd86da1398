// Bytes as the phone's bridge carries them.

export function base64Of(content: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error ?? new Error('read_failed'))
    reader.readAsDataURL(content)
  })
}

export const bytesOf = (base64: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))

/** For a whole video: the web view decodes it in one step, and nobody holds the text any longer. */
export const blobOf = async (base64: string, type: string): Promise<Blob> =>
  (await fetch(`data:${type};base64,${base64}`)).blob()
