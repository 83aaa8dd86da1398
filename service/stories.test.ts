// @vitest-environment node
import { expect, it } from 'vitest'
import { signIn, startService, type Client } from './testing'

startService()

/**
 * One shape for stories, albums and the feed alike, with only the fields that the tests read.
 * Which of them are there depends on the route.
 */
interface Wire {
  id: string
  title: string
  caption: string
  viewers: { user_id: string }[]
  stories: Wire[]
  active: Wire[]
}
/**
 * Keeps the status beside the data, so that refusals can be checked too. `data` is undefined when
 * the reply has no body.
 */
const ask = async (who: Client, line: string, body?: object) => {
  const reply = await who.send(line, body)
  return { status: reply.status, data: (reply.body as unknown as { data?: unknown })?.data as Wire }
}

/**
 * The picture belongs to whoever uploads it, and a story may only use its author's own.
 */
async function upload(who: Client): Promise<string> {
  const form = new FormData()
  form.append('file', new File(['a picture'], 'a.png', { type: 'image/png' }))
  return (await who.send('POST /v1/media/upload', form)).body.media_id
}

/**
 * Needs a reader with at least one current story, for the feed leaves `active` out when it would
 * be empty.
 */
const captions = async (who: Client) =>
  (await ask(who, 'GET /v1/stories/feed')).data.active.map(({ caption }) => caption)

it('shows a story to friends and nobody else, once however often it is sent, and counts who saw it', async () => {
  const [anna, ben, yanka] = await Promise.all(['anna', 'ben', 'yanka'].map((who) => signIn(who, 'feed')))
  const story = { media_id: await upload(anna!), media_kind: 'image', caption: 'Hello', client_id: 'c1' }
  const first = await ask(anna!, 'POST /v1/stories', story)
  // The same `client_id` from the same author gives back the first story and makes no second one.
  expect((await ask(anna!, 'POST /v1/stories', story)).data.id).toBe(first.data.id)
  expect((await captions(ben!)).filter((caption) => caption === 'Hello')).toHaveLength(1)
  expect(await captions(yanka!)).not.toContain('Hello')

  const path = `/v1/stories/${first.data.id}`
  // The author looks once and Ben twice, yet only one view by Ben is expected below.
  for (const who of [anna!, ben!, ben!]) await ask(who, `POST ${path}/view`)
  // Yanka may not see the story, so for her it does not exist: 404. Ben sees it but does not own
  // it: 403.
  expect((await ask(yanka!, `POST ${path}/view`)).status).toBe(404)
  expect((await ask(ben!, `DELETE ${path}`)).status).toBe(403)
  const [shown] = (await ask(anna!, 'GET /v1/stories/feed')).data.active
  expect(shown?.viewers.map(({ user_id }) => user_id)).toEqual([ben!.id])
  expect((await ask(ben!, 'POST /v1/stories', { ...story, client_id: 'c2' })).status).toBe(422) // not Ben's picture
})

// The visibility, then whether Ben, a friend, may see the album, then whether Yanka, who is none,
// may.
it.each([
  ['public', true, true],
  ['friends', true, false],
  ['private', false, false],
])('opens a %s album to those it is for', async (visibility, forFriends, forOthers) => {
  const [anna, ben, yanka] = await Promise.all(['anna', 'ben', 'yanka'].map((who) => signIn(who, visibility)))
  const story = (await ask(anna!, 'POST /v1/stories', { media_id: await upload(anna!), media_kind: 'image' }))
    .data
  // The spaces around the title are to be trimmed, as the check for "Summer" shows.
  const album = (await ask(anna!, 'POST /v1/stories/albums', { title: ' Summer ', visibility })).data
  // This also archives the story, which takes it out of reach of friends in general. From here on
  // the album alone decides who may see it, so even Ben gets a 404 for the private one.
  await ask(anna!, `PUT /v1/stories/albums/${album.id}/stories/${story.id}`)
  for (const [who, may] of [
    [ben!, forFriends],
    [yanka!, forOthers],
  ] as const) {
    const { status, data } = await ask(who, `GET /v1/stories/albums/${album.id}`)
    expect(status).toBe(may ? 200 : 404)
    if (may) expect([data.title, data.stories[0]?.id]).toEqual(['Summer', story.id])
    // 204, as this route answers without a body.
    expect((await ask(who, `POST /v1/stories/${story.id}/view`)).status).toBe(may ? 204 : 404)
  }
})
