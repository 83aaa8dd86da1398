// Reads the browser's offers and writes the answers to them.

export interface Section {
  kind: string
  mid: string
  /** Which way the browser wants to use it; never both ways. */
  sends: boolean
  receives: boolean
  /** Of the track that the browser sends, as it calls it. */
  trackId: string
  /** Names of the sizes in which a picture is sent, the largest last; none when there is one. */
  sizes: string[]
  /** The one codec that is spoken here. */
  payloadType: number
  extensions: Map<string, number>
  lines: string[]
}

const codecs: Record<string, string> = { audio: 'opus/48000/2', video: 'VP8/90000' }

const extensionNames = {
  mid: 'urn:ietf:params:rtp-hdrext:sdes:mid',
  size: 'urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id',
  level: 'urn:ietf:params:rtp-hdrext:ssrc-audio-level',
}
export type ExtensionName = keyof typeof extensionNames

const linesOf = (sdp: string) => sdp.split(/\r?\n/).filter(Boolean)
const write = (lines: string[]) => lines.map((line) => `${line}\r\n`).join('')
/** What follows the first line that begins so. */
const after = (lines: string[], start: string) =>
  lines.find((line) => line.startsWith(start))?.slice(start.length)

function sectionOf(lines: string[]): Section {
  const kind = /^m=(\w+)/.exec(lines[0]!)![1]!
  const type = lines.find((line) => line.startsWith('a=rtpmap:') && line.endsWith(` ${codecs[kind]}`))
  const extensions = lines.flatMap((line) => {
    const [, id, uri] = /^a=extmap:(\d+)\S* (\S+)/.exec(line) ?? []
    return uri ? [[uri, Number(id)] as const] : []
  })
  const sends = lines.includes('a=sendonly') || lines.includes('a=sendrecv')
  return {
    kind,
    mid: after(lines, 'a=mid:') ?? '',
    sends,
    receives: !sends && lines.includes('a=recvonly'),
    trackId: after(lines, 'a=msid:')?.split(' ')[1] ?? '',
    // One that rests at the moment is marked with a tilde.
    sizes: after(lines, 'a=simulcast:send ')?.replaceAll('~', '').split(';') ?? [],
    payloadType: Number(/\d+/.exec(type ?? '')?.[0] ?? 0),
    extensions: new Map(extensions),
    lines,
  }
}

export function readOffer(sdp: string): Section[] {
  const lines = linesOf(sdp)
  const starts = lines.flatMap((line, index) => (line.startsWith('m=') ? [index] : []))
  return starts.map((start, index) => sectionOf(lines.slice(start, starts[index + 1])))
}

const transport = /^a=(ice-ufrag|ice-pwd|fingerprint|setup|candidate|end-of-candidates)\b/
export const transportLines = (sdp: string) => [
  ...new Set(linesOf(sdp).filter((line) => transport.test(line))),
]

const session = ['v=0', 'o=- 1 1 IN IP4 127.0.0.1', 's=-', 't=0 0']
const dataSection = (mid: string) => [
  'm=application 9 UDP/DTLS/SCTP webrtc-datachannel',
  'c=IN IP4 0.0.0.0',
  `a=mid:${mid}`,
  'a=sctp-port:5000',
]

/** The connection that a browser offers, with nothing but a data channel on it. */
export const transportOffer = (offer: string) =>
  write([...session, 'a=group:BUNDLE 0', ...dataSection('0'), ...transportLines(offer)])

export const extensionId = ({ extensions }: Section, name: ExtensionName) =>
  extensions.get(extensionNames[name]) ?? 0

/** What the browser gets in a section that it wants to receive in. */
export interface Shown {
  trackId: string
  streamId: string
}

function answerTo(section: Section, shown: Shown | null): string[] {
  const { kind, mid, sends, sizes, payloadType, extensions, lines } = section
  if (kind === 'application') return dataSection(mid)
  const own = (start: string) => lines.filter((line) => line.startsWith(`a=${start}:${payloadType} `))
  return [
    `m=${kind} 9 UDP/TLS/RTP/SAVPF ${payloadType}`,
    'c=IN IP4 0.0.0.0',
    `a=mid:${mid}`,
    'a=rtcp-mux',
    'a=rtcp-rsize',
    ...own('rtpmap'),
    ...(kind === 'audio'
      ? own('fmtp')
      : ['nack', 'nack pli', 'goog-remb'].map((type) => `a=rtcp-fb:${payloadType} ${type}`)),
    ...Object.values(extensionNames).flatMap((uri) =>
      extensions.has(uri) ? [`a=extmap:${extensions.get(uri)} ${uri}`] : [],
    ),
    `a=${sends ? 'recvonly' : shown ? 'sendonly' : 'inactive'}`,
    ...(shown ? [`a=msid:${shown.streamId} ${shown.trackId}`] : []),
    ...(sends && sizes.length
      ? [...sizes.map((size) => `a=rid:${size} recv`), `a=simulcast:recv ${sizes.join(';')}`]
      : []),
  ]
}

export const writeAnswer = (
  sections: Section[],
  transport: string[],
  shownIn: (section: Section) => Shown | null,
) =>
  write([
    ...session,
    `a=group:BUNDLE ${sections.map(({ mid }) => mid).join(' ')}`,
    'a=msid-semantic: WMS *',
    ...sections.flatMap((section) => [...answerTo(section, shownIn(section)), ...transport]),
  ])
