// Reads the size of a picture from its first bytes.
interface Size {
  width: number
  height: number
}

function jpegSize(bytes: Buffer): Size | null {
  // Skips the two bytes that open the file, then goes from segment to segment.
  let at = 2
  while (at + 9 < bytes.length && bytes[at] === 0xff) {
    const marker = bytes[at + 1]!
    // C0 to CF start a frame, except C4 (tables), C8 (reserved) and CC (conditioning).
    if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker))
      return { width: bytes.readUInt16BE(at + 7), height: bytes.readUInt16BE(at + 5) }
    // The stored length counts its own two bytes but not the two of the marker: a segment at 2
    // with length 16 leads to 20.
    at += 2 + bytes.readUInt16BE(at + 2)
  }
  return null
}

function webpSize(bytes: Buffer): Size | null {
  const form = bytes.toString('latin1', 12, 16)
  if (form === 'VP8 ')
    return { width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff }
  if (form === 'VP8X') return { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 }
  if (form !== 'VP8L') return null
  // Both sides are packed into 14 bits each and stored less one, so 99 means 100.
  const bits = bytes.readUInt32LE(21)
  return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 }
}

function svgSize(source: string): Size | null {
  const tag = /<svg\b[^>]*>/.exec(source)?.[0]
  if (!tag) return null
  // Gives NaN for a missing side or a unit other than px, and the viewBox steps in: width="2em"
  // with viewBox="0 0 24 12" gives 24.
  const side = (name: string) => Number(new RegExp(`\\s${name}="([\\d.]+)(?:px)?"`).exec(tag)?.[1])
  const box = /viewBox="[-\d.]+[ ,]+[-\d.]+[ ,]+([\d.]+)[ ,]+([\d.]+)"/.exec(tag)
  const width = side('width') || Number(box?.[1])
  const height = side('height') || Number(box?.[2])
  return width && height ? { width, height } : null
}

export function imageSize(bytes: Buffer): Size | null {
  // The furthest fixed read, the height in `VP8X`, ends with byte 29.
  if (bytes.length < 30) return null
  const start = bytes.toString('latin1', 0, 4)
  if (start === '\x89PNG') return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
  if (start === 'GIF8') return { width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) }
  if (start === 'RIFF') return webpSize(bytes)
  if (bytes.readUInt16BE(0) === 0xffd8) return jpegSize(bytes)
  return svgSize(bytes.toString('utf8', 0, 1000))
}
