// Bytes as text, the way passkeys travel in JSON.

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

// Plain base64 is read too: some servers send it.
const values = new Map([...alphabet].map((character, value) => [character, value]))
values.set('+', 62).set('/', 63)

export function base64UrlEncode(data: ArrayBuffer | Uint8Array): string {
  const bytes = new Uint8Array(data)
  let text = ''
  for (let start = 0; start < bytes.length; start += 3) {
    const [first = 0, second = 0, third = 0] = bytes.subarray(start, start + 3)
    const group = (first << 16) | (second << 8) | third
    // One character more than there are bytes, without padding: [255] gives two, 63 and 48, hence
    // "_w".
    const characters = Math.min(bytes.length - start, 3) + 1
    for (let index = 0; index < characters; index += 1) text += alphabet[(group >> (18 - 6 * index)) & 63]
  }
  return text
}

export function base64UrlDecode(text: string): Uint8Array<ArrayBuffer> {
  const characters = text.replace(/=+$/, '')
  const bytes = new Uint8Array(Math.floor((characters.length * 3) / 4))
  let buffer = 0
  let bits = 0
  let length = 0
  for (const character of characters) {
    // At most 12 bits are pending, so 16 are enough. For "_w" the buffer becomes 4080 with 12
    // bits; shifted right by the 4 left over, that is 255. Higher bits still in the buffer fall
    // away when the byte is stored. A character without a value counts as 0.
    buffer = ((buffer << 6) | (values.get(character) ?? 0)) & 0xffff
    bits += 6
    if (bits < 8) continue
    bits -= 8
    bytes[length++] = buffer >> bits
  }
  return bytes
}
