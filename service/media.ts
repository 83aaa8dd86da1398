// Uploads, the short-lived addresses they are read from, and the files themselves.
import { createHmac, randomUUID } from 'node:crypto'
import { imageSize } from './imageSize'
import { Answer, open, Refusal, signedIn, text } from './router'
import { records, type World } from './world'

export interface Media {
  id: string
  ownerId: string
  fileName: string
  mimeType: string
  width?: number
  height?: number
  /** A picture that stands for a film */
  thumbnailId?: string
  /** Seeded pictures are drawn when somebody first looks at them. */
  read(): Buffer
}

export const mediaIn = records(() => new Map<string, Media>())

const key = 'only for playing on this machine'
const signature = (id: string, expires: number) =>
  createHmac('sha256', key).update(`${id}:${expires}`).digest('base64url')

/** Address that answers the file until it expires (milliseconds since the epoch). */
export const mediaAddress = (world: World, id: string, expires: number) =>
  `${world.origin}/api/v1/media/file/${encodeURIComponent(id)}?expires=${expires}&signature=${signature(id, expires)}`

// Far away and always the same, so that the address is too and browsers keep the picture.
const never = Date.UTC(2100, 0)
export const lastingAddress = (world: World, id: string) => mediaAddress(world, id, never)

const unknownType = 'application/octet-stream'
const kindOf = (mimeType: string) => /^(image|video|audio)\//.exec(mimeType)?.[1] ?? 'file'

function find(world: World, id: string): Media {
  const media = mediaIn(world).get(id)
  if (!media) throw new Refusal(404, 'media_not_found')
  return media
}

/** The part that a player asks for; without a range the whole file. */
function part(bytes: Buffer, range: string | undefined) {
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (from === '' && to === '') return null
  const start = from === '' ? Math.max(0, bytes.length - Number(to)) : Number(from)
  const end = from === '' || to === '' ? bytes.length - 1 : Math.min(Number(to), bytes.length - 1)
  if (start > end) throw new Refusal(416, 'range_not_satisfiable')
  return { start, end }
}

/** The file as an answer, also for players that ask for a part of it. */
export function fileAnswer(media: Media, range: string | undefined): Answer {
  const bytes = media.read()
  const headers = {
    'Content-Type': media.mimeType,
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'private, max-age=3600',
    ETag: `"${media.id}"`, // players keep parts of a film only if they can tell which film it is
    // Somebody's upload must not run as a page of this origin.
    'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
    'X-Content-Type-Options': 'nosniff',
  }
  const wanted = part(bytes, range)
  if (!wanted) return new Answer(200, bytes, headers)
  return new Answer(206, bytes.subarray(wanted.start, wanted.end + 1), {
    ...headers,
    'Content-Range': `bytes ${wanted.start}-${wanted.end}/${bytes.length}`,
  })
}

export const mediaRoutes = [
  signedIn('POST /v1/media/upload', async ({ world, me, body }) => {
    const { file } = body
    if (!(file instanceof File)) throw new Refusal(400, 'no_file')
    const bytes = Buffer.from(await file.arrayBuffer())
    // A small SVG that refers to itself often enough hangs every page that draws it.
    const mimeType = /svg/i.test(file.type) ? unknownType : file.type || unknownType
    const size = imageSize(bytes)
    const media: Media = {
      id: randomUUID(),
      ownerId: me.id,
      fileName: file.name,
      mimeType,
      ...size,
      read: () => bytes,
    }
    mediaIn(world).set(media.id, media)
    return {
      media_id: media.id,
      media_type: kindOf(mimeType),
      mime_type: mimeType,
      file_size: bytes.length,
      ...size,
      has_thumbnail: size !== null,
    }
  }),
  signedIn('POST /v1/media/sign', ({ world, body }) => {
    const file = find(world, text(body.media_id))
    const media = body.thumbnail === true && file.thumbnailId ? find(world, file.thumbnailId) : file
    if (body.thumbnail === true && kindOf(media.mimeType) !== 'image') throw new Refusal(404, 'no_thumbnail')
    const expires = Date.now() + Number(body.expires_in_seconds ?? 3600) * 1000
    return {
      access_url: mediaAddress(world, media.id, expires),
      expires_at: Math.floor(expires / 1000),
      mime_type: media.mimeType,
    }
  }),
  open('GET /v1/media/file/:id', ({ world, params, query, request }) => {
    const expires = Number(query.get('expires'))
    if (query.get('signature') !== signature(params.id, expires) || expires < Date.now())
      throw new Refusal(403, 'address_expired')
    return fileAnswer(find(world, params.id), request.headers.range)
  }),
  signedIn('DELETE /v1/media/file/:id', ({ world, params, me }) => {
    if (find(world, params.id).ownerId !== me.id) throw new Refusal(403, 'not_yours')
    mediaIn(world).delete(params.id)
  }),
]
