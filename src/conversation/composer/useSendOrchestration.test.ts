/*
 * Drives the composable in an opened panel while spies stand in for the message store's text and
 * media sending. Both spies end in one recorder, which writes a line per call to a shared log and
 * answers whether the message was accepted, so a test checks order, splitting and replies by
 * comparing lines. The log, the lists of failing pieces and the panel are module variables set
 * anew before each test. A test fills the failing lists after the panel is open, which works
 * because the recorder reads them at the time of each call.
 */
import { afterEach, beforeEach, describe, expect, it, vi, type MockInstance } from 'vitest'
import { currentUser } from '@/core/session/useAuth'
import { endUserSession } from '@/core/session/generation'
import { sampleMessage } from '@/data/sampleRecords'
import type { Message } from '@/data/types'
import { useMessagesStore } from '@/messages/messagesStore'
import * as server from '@/messages/repository/messages'
import { useChatAttachments } from './attachments/useChatAttachments'
import { useComposerStore } from './composerStore'
import { conversationId, openPanel, showMessages } from '../testPanel'
import { useSendOrchestration } from './useSendOrchestration'

/** What reached the message store, in order: "show" puts a message into the list, "send" posts it. */
let log: string[]
/** Pieces that the service refuses, or whose sending breaks off */
let refused: string[]
let broken: string[]
const view = {
  // With no thread open, prepare() chooses no reply by itself, so a reply in the log comes from
  // setReplyTo.
  threadRoot: () => undefined,
  returnToLatest: vi.fn(async () => {}),
  scrollToNewest: vi.fn(),
  scrollToMessage: vi.fn(),
  showNotice: vi.fn(),
}

async function open() {
  const panel = await openPanel(() => ({
    ...useSendOrchestration(conversationId, view),
    ...useChatAttachments(conversationId),
    store: useMessagesStore(),
    composer: useComposerStore(),
  }))
  const take = async (what: string, details: unknown[], options: { deferSend?: boolean } = {}) => {
    // Only these three values drop out, so a line has no gaps for what was not passed, while a
    // number such as a mention count stays.
    const given = details.filter((detail) => detail !== null && detail !== undefined && detail !== '')
    log.push([options.deferSend ? 'show' : 'send', what, ...given].join(' '))
    // Showing is accepted whatever the lists say; refusals and breaks strike in the second round,
    // when the piece is really sent.
    if (options.deferSend) return true
    // Thrown inside an async function, this reaches sendInOrder as a rejected promise, which it
    // turns into false.
    if (broken.includes(what)) throw new Error('broken off')
    return !refused.includes(what)
  }
  vi.spyOn(panel.store, 'sendText').mockImplementation(
    (_chat, _id, _name, text, replyTo, preview, options) => {
      const details = [replyTo?.id, replyTo?.quote, preview?.url, options?.mentions?.length]
      return take(text.slice(0, 5), details, options)
    },
  )
  vi.spyOn(panel.store, 'sendMediaAttachments').mockImplementation(
    (_chat, _id, _name, files, caption, replyTo, _kind, options) =>
      take(`${files.length} files`, [caption?.slice(0, 5), replyTo?.id, replyTo?.quote], options),
  )
  return panel
}
let panel: Awaited<ReturnType<typeof open>>

beforeEach(async () => {
  log = refused = broken = []
  // The line above gives all three names the same array. The log needs its own because take pushes
  // into it; tests replace the other two as a whole.
  log = []
  panel = await open()
})
afterEach(() => panel.closePanel())

/**
 * 4999 letters and a space make 5000 characters, and the expected logs show each such run coming
 * out as a piece of its own.
 */
const words = (letter: string) => `${letter.repeat(4999)} `
const file = (name = 'a.txt') => new File(['a'], name)
const files = (count: number) => Array.from({ length: count }, () => ({ file: file(), previewUrl: '' }))

describe('a long text', () => {
  // Runs after the outer beforeEach, so the panel exists. takeReply clears this reply as soon as a
  // send begins.
  beforeEach(() => panel.composer.setReplyTo(conversationId, sampleMessage({ id: 7 }), 'quote'))
  // The mention passed here leaves no count in the log: its offset is counted in the whole text,
  // so it is dropped once there is more than one piece.
  const send = () =>
    panel.sendText(
      `${words('a')}${words('b')}c https://x.example`,
      { url: 'https://x.example', telegram: null },
      [{ userId: 'ben', offset: 0, length: 1 }],
    )

  it('is shown whole before any of it is sent, in order; the answer is its first piece, the link its last', async () => {
    await send()
    expect(log).toEqual([
      'show aaaaa 7 quote',
      'show bbbbb',
      'show c htt https://x.example',
      'send aaaaa 7 quote',
      'send bbbbb',
      'send c htt https://x.example',
    ])
  })

  it('is on its way as a whole before anything is written next, however long the first answer takes', async () => {
    vi.mocked(panel.store.sendText).mockImplementation(
      (_chat, _id, _name, text, _replyTo, _preview, options) => {
        log.push(text.slice(0, 5))
        // Showing must resolve, since sendInOrder waits for all of it. The real sends stay
        // pending, so the later pieces appear only if texts are started without waiting for each
        // other.
        return options?.deferSend ? Promise.resolve(true) : new Promise(() => {})
      },
    )
    void send()
    // The first three entries come from showing; what follows is the sending.
    await vi.waitFor(() => expect(log.slice(3)).toEqual(['aaaaa', 'bbbbb', 'c htt']))
  })

  it('goes on after a piece that was refused or broke off', async () => {
    refused = ['aaaaa']
    broken = ['bbbbb']
    vi.spyOn(console, 'error').mockReturnValue()
    await send()
    expect(log.slice(-2)).toEqual(['send bbbbb', 'send c htt https://x.example'])
    // The third piece was accepted, and one is enough: the reply stays gone although the piece
    // that carried it was refused.
    expect(panel.composer.getReplyTo(conversationId)).toBeNull()
  })

  it('brings the reply back when nothing arrived, unless another message is being answered', async () => {
    refused = ['aaaaa', 'bbbbb', 'c htt']
    await send()
    expect(panel.composer.getReplyQuote(conversationId)).toBe('quote')
    const sending = send()
    // send() has already cleared the reply bar before its first wait, so this choice is in place
    // when giveBack looks, and it wins.
    panel.composer.setReplyTo(conversationId, sampleMessage({ id: 8 }))
    await sending
    expect(panel.composer.getReplyTo(conversationId)?.id).toBe(8)
  })

  it('is not sent on in the name of the next user', async () => {
    vi.mocked(panel.store.sendText).mockImplementation(async (_chat, _id, _name, text, ...rest) => {
      log.push(text.slice(0, 5))
      if (!rest.at(-1)) return true
      // Three pieces were shown, so the fourth entry is the first real send. The session ends
      // inside it, and the check before the next piece stops the loop.
      if (log.length > 3) endUserSession()
      return true
    })
    await send()
    expect(log).toEqual(['aaaaa', 'bbbbb', 'c htt', 'aaaaa'])
  })
})

it('sends mentions only with a text that stays whole', async () => {
  await panel.sendText('@Ben hi', undefined, [{ userId: 'ben', offset: 0, length: 4 }])
  expect(log.at(-1)).toBe('send @Ben  1')
})

// Eleven files make batches of 10 and 1, and a caption of one piece rides with the last batch. A
// caption of two pieces leaves the files bare and follows as texts. The reply goes with the first
// batch.
it.each([
  [11, 'short', ['show 10 files 7', 'show 1 files short', 'send 10 files 7', 'send 1 files short']],
  [1, words('a') + 'b', ['show 1 files 7', 'show aaaaa', 'show b', 'send 1 files 7', 'send aaaaa', 'send b']],
])('sends %i files and a caption in as few messages as may be', async (count, caption, expected) => {
  panel.composer.setReplyTo(conversationId, sampleMessage({ id: 7 }), 'quote, for texts only')
  await panel.sendAttachments(files(count), caption)
  expect(log).toEqual(expected)
})

describe('with messages to forward', () => {
  let forward: MockInstance<typeof server.forwardMessages>
  beforeEach(() => {
    forward = vi.spyOn(server, 'forwardMessages')
    panel.composer.setForwardMessages(3, [30, 31])
    panel.composer.forwardTo(conversationId)
  })

  it('shows the text at once, and sends it when they were forwarded, once', async () => {
    forward.mockImplementation(async () => void log.push('forward'))
    // The empty text has no pieces and goes straight to forwarding, while the other is shown
    // first. Both then wait for the same running forward, hence one call to the server.
    await Promise.all([panel.sendText('after'), panel.sendText('')])
    expect(forward.mock.calls).toEqual([[conversationId, [30, 31], 3]])
    expect(log).toEqual(['show after', 'forward', 'send after'])
    expect(panel.composer.forwardQueue).toBeNull()
  })

  it('says so when they alone could not be forwarded', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    forward.mockRejectedValueOnce(new Error('no network'))
    await panel.sendText('')
    // There is no message on screen to mark as failed, so a notice is the one sign. Any text that
    // is not empty will do, whatever the wording.
    expect(view.showNotice).toHaveBeenLastCalledWith(expect.stringMatching(/./))
  })

  it('keeps what comes after them as not sent when forwarding fails, and forwards first when it is sent again', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    forward.mockRejectedValueOnce(new Error('no network'))
    // The real sendText is needed here, as it puts the local copy into the list whose status is
    // checked below.
    vi.mocked(panel.store.sendText).mockRestore()
    await panel.sendText('look')
    const [copy] = panel.store.list(conversationId)
    expect(copy).toMatchObject({ content: 'look', status: 'failed' })
    expect(panel.composer.forwardQueue).not.toBeNull()

    forward.mockImplementation(async () => void log.push('forward'))
    // push answers the new length, so the comparison makes it the true that retryText should
    // resolve to.
    vi.spyOn(panel.store, 'retryText').mockImplementation(async () => log.push('again') > 0)
    await panel.retry({ ...copy!, id: copy!.id - 1 }) // an older one has nothing to do with them
    expect(log).toEqual(['again'])
    // This id was noted under the queue when forwarding failed, so retry forwards first and sends
    // the text again only after that succeeded.
    await panel.retry(copy!)
    expect(log).toEqual(['again', 'forward', 'again'])
  })
})

it('gives up the reply that came back once the answer itself is sent again, unless another one was begun', async () => {
  const asked = sampleMessage({ id: 7 })
  const replyTo = { id: asked.id } as Message['replyTo']
  vi.spyOn(panel.store, 'retryText').mockResolvedValue(true)
  panel.composer.setReplyTo(conversationId, asked)
  // The reply ids match, but a draft counts as another answer begun, so retry leaves the reply bar
  // alone until the draft is empty.
  panel.composer.setDraft(conversationId, 'And')
  await panel.retry(sampleMessage({ replyTo }))
  expect(panel.composer.getReplyTo(conversationId)).toEqual(asked)
  panel.composer.setDraft(conversationId, '')
  await panel.retry(sampleMessage({ replyTo }))
  expect(panel.composer.getReplyTo(conversationId)).toBeNull()
})

describe('an edit that could not be saved', () => {
  const start = () => {
    const [message] = showMessages({ senderId: 'anna', content: 'before' })
    vi.spyOn(panel.store, 'editText').mockResolvedValue(false)
    return message!
  }

  it('is opened again with what was typed', async () => {
    const message = start()
    await panel.editMessage(message.id, 'after')
    expect(panel.composer.getEditTarget(conversationId)).toEqual(message)
    expect(panel.composer.getEditText(conversationId)).toBe('after')
  })

  it('waits for the next edit of the message when its author has begun something else', async () => {
    const message = start()
    const saving = panel.editMessage(message.id, 'after')
    // editMessage read the draft before it began to wait, so this change tells it that the author
    // is busy. The text is kept for the message instead of reopening the edit.
    panel.composer.setDraft(conversationId, 'something else')
    await saving
    expect(panel.composer.getEditTarget(conversationId)).toBeNull()
    panel.composer.setEditTarget(conversationId, message)
    expect(panel.composer.getEditText(conversationId)).toBe('after')
  })
})

it('keeps the changed text of a message that was deleted meanwhile as a draft', async () => {
  vi.spyOn(panel.store, 'editText').mockResolvedValue(false)
  // No message was put into the list, so there is nothing to edit again and the text goes to the
  // draft.
  await panel.editMessage(1, 'after')
  expect(panel.composer.getDraft(conversationId)).toBe('after')
})

it('sends what another app shared, but for what cannot be read', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.stubGlobal(
    'fetch',
    async (path: string) => new Response('content', { status: path.includes('gone') ? 404 : 200 }),
  )
  const shared = (name: string, size = 7) => ({ path: `/${name}`, name, size, mimeType: 'text/plain' })
  panel.composer.shareFilesInto(conversationId, [
    shared('a'),
    shared('huge', 262_144_001),
    shared('gone'),
    shared('b'),
  ])
  await panel.sendSharedFiles()
  // Of four files "huge" and "gone" drop out, and the remaining two fit into one message.
  expect(log).toEqual(['show 2 files', 'send 2 files'])
  expect(panel.composer.attachmentError).toEqual({ name: 'gone', reason: 'read_failed' })
})

it('shows and sends at once what is written far back in the history', async () => {
  vi.spyOn(panel.store, 'isDetachedFromLatest').mockReturnValue(true)
  // This promise stays open, so the text gets out only because prepare does not wait for the
  // return to the newest messages.
  view.returnToLatest.mockReturnValueOnce(new Promise(() => {}))
  await panel.sendText('now')
  expect(log).toEqual(['show now', 'send now'])
  expect(view.returnToLatest).toHaveBeenCalledOnce()
})

it('sends nothing for nobody', async () => {
  currentUser.value = null
  await panel.sendText('text')
  await panel.sendAttachments(files(1), '')
  expect(log).toEqual([])
})
