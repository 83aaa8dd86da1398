// @vitest-environment node
import { expect, it } from 'vitest'
import { imageSize } from './imageSize'
import { send, service, signIn, startService } from './testing'

// Exercises the running service from outside, through real requests and sockets, and then the
// picture size reader on its own. The service is started once for the file, and most tests keep
// apart by signing in to a named world, so that silence, faults and resets do not reach the
// others. Tests that wait for something a socket reports do so before they ask for the new state,
// as the change arrives on its own time.
startService()

it('lets other origins in, with a token and with every method', async () => {
  const origin = 'https://localhost'
  // Fetch in Node sends no preflight of its own, so the test plays the browser's part and asks
  // with OPTIONS.
  const preflight = await fetch(`${service.address}/api/v1/users/device-token`, {
    method: 'OPTIONS',
    headers: { Origin: origin, 'Access-Control-Request-Headers': 'authorization,content-type' },
  })
  expect(preflight.headers.get('access-control-allow-headers')).toContain('authorization')
  expect(preflight.headers.get('access-control-allow-methods')).toContain('DELETE')
  const health = await fetch(`${service.address}/health`, { method: 'HEAD', headers: { Origin: origin } })
  // The origin has to come back by name: a wildcard would not equal it.
  expect([health.status, health.headers.get('access-control-allow-origin')]).toEqual([200, origin])
})

it('opens the socket for one ticket once, and shows who is there', async () => {
  const [anna, ben] = [await signIn('anna', 'sockets'), await signIn('ben', 'sockets')]
  const ticket = await anna.ticket()
  await anna.connect(ticket)
  // The ticket was good a moment ago, so this refusal comes from using it a second time.
  await expect(anna.connect(ticket)).rejects.toThrow('401')
  // A fresh ticket this time, so what is refused is ben using one that was made out to anna.
  await expect(ben.connect(await anna.ticket())).rejects.toThrow('401')

  const presence = async () =>
    (await anna.send('POST /v1/chat/users/presence', { user_ids: [ben.id] })).body.data[0]?.is_online
  await ben.connect()
  // Waiting for the event first keeps the question from overtaking the news that ben has come.
  await anna.hears('chat.user.online')
  expect(await presence()).toBe(true)
  ben.socket?.close()
  await anna.hears('chat.user.offline')
  expect(await presence()).toBe(false)
})

it('finds people by their number, however it is written, unless they hide it', async () => {
  // Gives the number of people found. The number has to be encoded, because a bare + in a query
  // string is read as a space.
  const finds = async (nickname: string, number: string) => {
    const who = await signIn(nickname, 'numbers')
    const answer = await who.send(`GET /v1/users/contacts/search?q=${encodeURIComponent(number)}`)
    return answer.body.data?.length ?? 0
  }
  // Comparing pairs puts the spelling that failed into the message of the test.
  for (const number of ['+79990000101', '8 (999) 000-01-01', '999 000 01 01'])
    expect([number, await finds('ben', number)]).toEqual([number, 1])
  expect(await finds('yanka', '+79990000101')).toBe(0) // only friends see it
})

it('takes the network away from one person and gives it back', async () => {
  const world = 'silence'
  const [anna, ben] = [await signIn('anna', world), await signIn('ben', world)]
  await anna.connect()
  // The listener is set before the switch is thrown; set afterwards, it could miss the close and
  // the test would wait in vain.
  const closed = new Promise((resolve) => anna.socket?.once('close', resolve))
  await send('POST /test/silent', { user: 'anna' }, '', world)
  await closed
  // A throw and not a status is expected, because the service drops the connection without an
  // answer.
  await expect(anna.send('GET /v1/users/me')).rejects.toThrow()
  expect((await ben.send('GET /v1/users/me')).status).toBe(200)
  // This still gets through since paths under /test/ are exempt from the silence, which is what
  // makes it possible to lift it.
  await send('POST /test/silent', { user: 'anna', on: false }, '', world)
  expect((await anna.send('GET /v1/users/me')).status).toBe(200)
})

it('fails and delays as often as asked, in one world only', async () => {
  // The same person in two worlds, so a fault that leaked across would show up in the second.
  const [here, there] = [await signIn('anna', 'faulty'), await signIn('anna', 'sound')]
  await send('POST /test/fault', { path: '/users/me$', status: 503, delay: 60, times: 2 }, '', 'faulty')
  const start = performance.now()
  const statuses = []
  // One after another, since the order of the statuses is what is checked.
  for (let count = 0; count < 3; count += 1) statuses.push((await here.send('GET /v1/users/me')).status)
  expect(statuses).toEqual([503, 503, 200])
  // Two delays of 60 make 120 milliseconds; the limit of 115 allows for timers that fire slightly
  // early.
  expect(performance.now() - start).toBeGreaterThan(115)
  expect((await there.send('GET /v1/users/me')).status).toBe(200)

  // Both faults are used up by now, so the change goes through. The reset must then bring back the
  // seeded name while the earlier sign-in goes on working.
  await here.send('PATCH /v1/users/me', { first_name: 'Hannah' })
  await send('POST /test/reset', {}, '', 'faulty')
  expect((await here.send('GET /v1/users/me')).body.first_name).toBe('Анна')
})

it('keeps an upload and hands it out at an address that ends', async () => {
  const [anna, ben] = [await signIn('anna'), await signIn('ben')]
  const form = new FormData()
  form.append('file', new Blob(['0123456789'], { type: 'audio/webm' }), 'note.webm')
  const { media_id: id, media_type: kind } = (await anna.send('POST /v1/media/upload', form)).body
  expect(kind).toBe('audio')
  // Ben signs a file that anna uploaded: handing it out is open to him, while deleting it further
  // down is not.
  const sign = async (seconds: number) =>
    (await ben.send('POST /v1/media/sign', { media_id: id, expires_in_seconds: seconds })).body.access_url
  const address = await sign(60)
  // Both ends of a range count, so 2-4 means three bytes, "234", out of 10.
  const part = await fetch(address, { headers: { Range: 'bytes=2-4' } })
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    'bytes 2-4/10',
    '234',
  ])
  // A lifetime of -1 seconds gives an address that has ended before it is first used.
  expect((await fetch(await sign(-1))).status).toBe(403)
  expect((await fetch(address.replace('signature=', 'signature=x'))).status).toBe(403)
  // Ben tries first, while the file still exists; after anna's deletion his refusal could not be
  // told from a missing file.
  expect((await ben.send(`DELETE /v1/media/file/${id}`)).status).toBe(403)
  expect((await anna.send(`DELETE /v1/media/file/${id}`)).status).toBe(204)
  // The address was signed for 60 seconds, so the 404 comes from the file being gone, not from its
  // time running out.
  expect((await fetch(address)).status).toBe(404)
})

it.each(['image/svg+xml', 'image/svg+xml; charset=utf-8'])(
  'hands out no uploaded SVG as a picture: %s',
  async (type) => {
    const anna = await signIn('anna')
    const form = new FormData()
    form.append('file', new Blob(['<svg xmlns="http://www.w3.org/2000/svg"/>'], { type }), 'hang.svg')
    const { media_id, media_type } = (await anna.send('POST /v1/media/upload', form)).body
    const { access_url } = (await anna.send('POST /v1/media/sign', { media_id })).body
    const { headers } = await fetch(access_url)
    // Sent under its own type, an SVG opened directly could run scripts as a page of the service;
    // as a plain stream of bytes it is not shown as a document. The second case adds a charset,
    // which a comparison with the bare type would miss.
    expect([media_type, headers.get('content-type')]).toEqual(['file', 'application/octet-stream'])
  },
)

/**
 * Twenty zero bytes to follow each binary header, so that the samples do not stop right where the
 * size does.
 */
const filler = '00'.repeat(20)
it.each([
  ['PNG', `89504e470d0a1a0a0000000d49484452000001400000007808${filler}`],
  ['GIF', `47494638396140017800${filler}`],
  ['JPEG behind a table', `ffd8ffe000040000ffc400040000ffc0001108007801400301${filler}`],
  ['WebP, lossy', `52494646000000005745425056503820000000000000009d012a40017800${filler}`],
  ['WebP, lossless', `5249464600000000574542505650384c000000002f3fc11d00${filler}`],
  ['WebP, extended', `524946460000000057454250565038580a000000000000003f0100770000${filler}`],
  ['SVG', Buffer.from('<?xml version="1.0"?><svg viewBox="0 0 320 120" fill="none"></svg>').toString('hex')],
])('reads the size of a picture: %s', (_, hex) => {
  // Each sample describes the same 320 by 120 picture, so one expectation serves for every format.
  // The SVG has no width or height and gives its size through the viewBox alone.
  expect(imageSize(Buffer.from(hex, 'hex'))).toEqual({ width: 320, height: 120 })
})
