/*
 * Plays voice and video notes from the finger on the button to the chat of the person who gets
 * them. A Speaker turns the gestures into mouse moves: holds presses and keeps pressing, slides
 * moves the pressed pointer, and letsGo ends it, so their order matters. The Android phone comes
 * from recordingPhone, whose recorder answers are scripted, and a test can replace one of them to
 * hold it back. What counts in the end is mostly the number of notes that the other person sees.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { Phone } from './phone'
import { Talker } from './talker'

class Speaker extends Talker {
  /**
   * The exact match keeps 'Send' from also finding 'Send voice message'.
   */
  private readonly button = (name: string) => this.page.getByRole('button', { name, exact: true })

  /**
   * Presses 20 pixels inside the button's top left corner and leaves the mouse down until letsGo.
   * The box of a hidden button is null, and taking it apart then throws.
   */
  async holds(name: string) {
    const { x, y } = (await this.button(name).boundingBox())!
    await this.page.mouse.move(x + 20, y + 20)
    await this.page.mouse.down()
  }
  /**
   * Counts from the same 20 pixel offset that holds uses: slides(90, 0) ends 90 pixels to the left
   * of that point, slides(0, 80) 80 pixels above it. The four steps give the page moves on the way
   * and not just a jump.
   */
  slides = async (left: number, up: number) => {
    const { x, y } = (await this.page.locator('button.record').boundingBox())!
    await this.page.mouse.move(x + 20 - left, y + 20 - up, { steps: 4 })
  }
  /**
   * The second click must not send anything more, or the counts that follow would be too high.
   */
  sendsInAHurry = () => this.button('Send voice message').dblclick()
  async writesInAHurry(text: string) {
    await this.types(text)
    await this.button('Send').dblclick()
    await this.page.waitForTimeout(500) // or the next tap would be one of them
  }
  /** The camera is on by now; before that, letting go sends nothing. */
  isFilmed = () => this.page.getByRole('button', { name: 'Flip camera' }).last().waitFor()
  letsGo = () => this.page.mouse.up()
  seesTime = () => this.page.getByRole('timer').waitFor()
  /** It has the place of the text field. */
  async findsTheNoteWith(name: string) {
    // Waits for the chat to close, so that the tap falls on what is shown after it. The name is
    // matched loosely, and first() settles it when several buttons contain it.
    await this.button('Back').waitFor({ state: 'detached' })
    await this.page.getByRole('button', { name }).first().click()
    await this.seesTime()
  }
  hasSpokenFor = (time: string) => this.page.getByRole('timer').getByText(time).waitFor()
  async hearsTheNote() {
    await this.presses('Voice message')
    await this.page.getByRole('button', { name: 'Voice message', pressed: true }).first().waitFor()
  }
  /**
   * A locator looks for its elements anew at each use, so it can be made before there is any note.
   */
  private readonly circle = this.page.getByRole('button', { name: 'Video note', exact: true })
  async watchesTheCircle() {
    await this.circle.last().click()
    await this.page.getByRole('button', { name: 'Video note', pressed: true }).first().waitFor()
  }
  /**
   * Nobody has tapped the circle: a time above 0 means that it plays by itself. Two matching
   * videos at once would make evaluate throw.
   */
  seesTheCircleMove = () =>
    expect
      .poll(() => this.circle.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime))
      .toBeGreaterThan(0)
  seesWhereItStopped = () => this.circle.first().locator('img').waitFor()
  noLongerRecords = () => this.page.getByRole('timer').waitFor({ state: 'detached' })
  /**
   * Counts only inside messages, and all of that kind in the chat, not just the new ones. It
   * passes as soon as the number is reached.
   */
  has = (count: number, kind: 'Voice message' | 'Video note') =>
    expect
      .poll(() =>
        this.page.locator('[data-message-id]').getByRole('button', { name: kind, exact: true }).count(),
      )
      .toBe(count)
}

/** What the phone was asked for, and how its answers are held back. */
function recordingPhone() {
  // Both recorders write into this one list, by method name alone: a startRecording does not tell
  // which of them was asked.
  const asked: string[] = []
  const phone = new Phone('android')
  // These bytes are no real sound, so such a note can be sent and counted but not listened to. The
  // circle below is a real video, because its playing is checked.
  const note = phone.keeps('note.m4a', Buffer.alloc(9000, 1))
  const circle = phone.keeps('circle.mp4', readFileSync('service/pictures/hello.webm'))
  // Makes an object with one method, to be spread into a plugin's answers. The name is noted
  // first, then the answer given, which is empty unless the caller passes one.
  const notes = (name: string, answer: object = {}) => ({ [name]: () => (asked.push(name), answer) })
  phone.answers('NativeVoiceRecorder', {
    ...notes('requestPermissions', { microphone: 'granted' }),
    ...notes('startRecording'),
    ...notes('stopRecording', { filePath: note, mimeType: 'audio/mp4', durationMs: 2400 }),
    ...notes('cancelRecording'),
  })
  phone.answers('CameraRecorder', {
    ...notes('requestPermissions', { camera: 'granted', microphone: 'granted' }),
    ...notes('startPreview'),
    ...notes('updatePreviewPosition'),
    ...notes('startRecording'),
    ...notes('stopRecording', { filePath: circle, durationMs: 1600, fileSize: 100 }),
    ...notes('discardRecording'),
    ...notes('stopPreview'),
  })
  return { phone, asked }
}

it('says something to somebody: held, or locked, paused and sent', async () => {
  const world = crypto.randomUUID()
  const { phone } = recordingPhone()
  const [anna, grace] = await Promise.all([
    Speaker.signsIn('anna', world, { phone }),
    Speaker.signsIn('grace', world),
  ])
  await Promise.all([anna.opens('Grace Miller'), grace.opens('Анна Соколова')])
  await anna.canWrite()
  await anna.holds('Record a voice message')
  await anna.seesTime()
  await anna.canWrite() // or the phone would take its keyboard away
  await anna.letsGo()
  await grace.has(1, 'Voice message')

  await anna.holds('Record a voice message')
  await anna.seesTime()
  // Sliding up locks the recording: it goes on after the release, and so can be paused.
  await anna.slides(0, 80)
  await anna.letsGo()
  await anna.presses('Pause recording')
  await anna.sendsInAHurry()
  await grace.has(2, 'Voice message')

  await anna.holds('Record a voice message')
  await anna.seesTime()
  await anna.slides(0, 80)
  await anna.letsGo()
  // The locked recording outlives the chat it was begun in, and is sent after coming back to it.
  await anna.leaves()
  await anna.findsTheNoteWith('Grace Miller')
  await anna.presses('Send voice message')
  await grace.has(3, 'Voice message')
})

it('leaves the microphone off when the finger is gone before it is allowed, and says when it is not', async () => {
  const { phone, asked } = recordingPhone()
  // One resolver for each time the app asks, in order, so the test decides when each question is
  // answered.
  const questions: ((answer: object) => void)[] = []
  phone.answers('NativeVoiceRecorder', {
    requestPermissions: () => new Promise((resolve) => questions.push(resolve)),
  })
  const anna = await Speaker.signsIn('anna', crypto.randomUUID(), { phone })
  await anna.opens('Grace Miller')
  await anna.holds('Record a voice message')
  // The question has to be open before the finger goes, or the release would not fall into the
  // wait for permission.
  await expect.poll(() => questions.length).toBe(1)
  await anna.letsGo()
  questions[0]!({ microphone: 'granted' })
  await anna.holds('Record a voice message')
  await expect.poll(() => questions.length).toBe(2)
  questions[1]!({ microphone: 'granted' })
  await anna.seesTime()
  // Two permissions were granted but only the second hold recorded. The questions themselves are
  // missing here because the replaced answer does not note them.
  expect(asked).toEqual(['startRecording'])
  await anna.letsGo()
  await anna.noLongerRecords()

  await anna.holds('Record a voice message')
  await expect.poll(() => questions.length).toBe(3)
  questions[2]!({ microphone: 'denied' })
  await anna.sees('Microphone access is required')
})

it('sends a round video, and drops one that is slid away', async () => {
  const world = crypto.randomUUID()
  const { phone, asked } = recordingPhone()
  const [anna, grace] = await Promise.all([
    Speaker.signsIn('anna', world, { phone }),
    Speaker.signsIn('grace', world),
  ])
  await Promise.all([anna.opens('Grace Miller'), grace.opens('Анна Соколова')])
  await anna.writesInAHurry('Look at this!')
  // A short tap switches the button from voice to video, which the next line relies on.
  await anna.presses('Record a voice message')
  await anna.holds('Record a video message')
  await anna.seesTime()
  // Recording must have begun, so that sliding away has something to discard.
  await expect.poll(() => asked).toContain('startRecording')
  await anna.slides(90, 0)
  await anna.letsGo()
  await expect.poll(() => asked).toContain('discardRecording')
  await anna.noLongerRecords()

  await anna.holds('Record a video message')
  await anna.seesTime()
  // The list of calls can't tell this time, as it still has the startRecording of the dropped
  // video.
  await anna.isFilmed()
  await anna.letsGo()
  // Exactly one: the video that was slid away never became a message.
  await grace.has(1, 'Video note')
  await grace.seesTheCircleMove()

  await anna.holds('Record a video message')
  await anna.isFilmed()
  await anna.letsGo()
  await grace.has(2, 'Video note')
  await grace.seesWhereItStopped()
  await Promise.all([anna.watchesTheCircle(), grace.watchesTheCircle()])
})

it('sends what was let go, though its sender writes on or leaves before the phone has written it', async () => {
  const world = crypto.randomUUID()
  const { phone } = recordingPhone()
  const note = { filePath: phone.keeps('late.m4a', Buffer.alloc(9000, 1)), durationMs: 2400 }
  const stops: ((answer: object) => void)[] = []
  phone.answers('NativeVoiceRecorder', {
    stopRecording: () => new Promise((resolve) => stops.push(resolve)),
  })
  const [anna, grace] = await Promise.all([
    Speaker.signsIn('anna', world, { phone }),
    Speaker.signsIn('grace', world),
  ])
  await Promise.all([anna.opens('Grace Miller'), grace.opens('Анна Соколова')])
  // The count is both the number of notes expected and the place of the stop to answer: round 2
  // resolves stops[1].
  for (const [count, goesOn] of [
    [1, () => anna.types('And another thing')],
    [2, () => anna.leaves()],
  ] as const) {
    // The first round leaves its text in the field.
    await anna.types('')
    await anna.holds('Record a voice message')
    await anna.seesTime()
    await anna.letsGo()
    // From here until the answer the recording is let go but has no file yet, and what the sender
    // does next falls into that gap.
    await expect.poll(() => stops.length).toBe(count)
    await goesOn()
    stops[count - 1]!(note)
    await grace.has(count, 'Voice message')
  }
})

it('records in the page on iOS, and keeps what was said when the app is left', async () => {
  const world = crypto.randomUUID()
  const phone = new Phone('ios')
  const [anna, grace] = await Promise.all([
    Speaker.signsIn('anna', world, { phone, permissions: ['microphone'] }),
    Speaker.signsIn('grace', world),
  ])
  await Promise.all([anna.opens('Grace Miller'), grace.opens('Анна Соколова')])
  await anna.holds('Record a voice message')
  await anna.hasSpokenFor('0:01')
  // The app goes to the background while the button is still held. The release that follows sends
  // nothing; the note waits to be sent by hand.
  await phone.tells('App.appStateChange', { isActive: false })
  await anna.letsGo()
  await phone.tells('App.appStateChange', { isActive: true })
  await anna.presses('Send voice message')
  await grace.has(1, 'Voice message')
  await anna.hearsTheNote()
})
