/*
 * Checks that voice messages, video notes and films take turns, within one window and between two.
 * A listener scrolls back to a note and starts it in the chat; from then on its state is read from
 * the small player, which names the sender and stays when the chat is left. Films are watched
 * through the state of the video element itself. Most steps wait until the page shows the expected
 * state, because playing and pausing reach it with a delay.
 */
import { expect, it } from 'vitest'
import { Talker } from './talker'

class Listener extends Talker {
  private readonly mini = () => this.page.getByRole('group', { name: /Voice message|Video note/ })

  /** Scrolls back until the first of its kind is drawn. */
  async goesTo(kind: 'Voice message' | 'Video note') {
    // The search is limited to messages, so a control of the same name elsewhere on the page does
    // not count as the note.
    const player = this.page.locator('[data-message-id]').getByRole('button', { name: kind, exact: true })
    await this.page.mouse.move(200, 400)
    await expect
      .poll(async () => {
        await this.page.mouse.wheel(0, -300)
        return player.count()
      })
      .toBeGreaterThan(0)
    await player.first().scrollIntoViewIfNeeded()
    return player.first()
  }
  async plays(kind: 'Voice message' | 'Video note') {
    await (await this.goesTo(kind)).click()
  }
  hears = (sender: string) => this.mini().getByText(sender).waitFor()
  isPlaying = () => this.mini().locator('[aria-pressed=true]').waitFor()
  isPaused = () => this.mini().locator('[aria-pressed=false]').waitFor()
  /** With the thumb on the wave. Answers how far the chat went. */
  async scrollsOverTheWave(px: number) {
    const wave = this.page.getByRole('slider', { name: 'Voice message' })
    const box = (await wave.boundingBox())!
    const screen = await this.page.context().newCDPSession(this.page)
    // Touches go through the browser's debugging protocol, as Playwright itself offers only a tap.
    // The end of a touch carries no points, hence the call without a position.
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...at: number[]) =>
      screen.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: at.map((moved) => ({ x: box.x + 100, y: box.y + 16 + moved })),
      })
    await touch('touchStart', 0)
    // The finger moves in four steps, for 100 px at 25, 50, 75 and 100, because a single jump
    // would hardly resemble a scroll.
    for (const share of [0.25, 0.5, 0.75, 1]) await touch('touchMove', px * share)
    await touch('touchEnd')
    return (await wave.boundingBox())!.y - box.y
  }
  async dragsTheWaveTo(share: number) {
    const wave = this.page.getByRole('slider', { name: 'Voice message' })
    const { x, y, width, height } = (await wave.boundingBox())!
    await this.page.mouse.move(x + 4, y + height / 2)
    await this.page.mouse.down()
    await this.page.mouse.move(x + width * share, y + height / 2, { steps: 4 })
    await this.page.mouse.up()
    // The slider counts to 100, and the check leaves a little slack: a drag to 0.4 must end above
    // 0.4 * 95 = 38.
    await expect
      .poll(async () => Number(await wave.getAttribute('aria-valuenow')))
      .toBeGreaterThan(share * 95)
  }
  private readonly film = () => this.page.getByRole('button', { name: /^Video 0:/ }).last()
  async sendsFilm() {
    await this.page.locator('input[type=file]').setInputFiles('service/pictures/river.webm')
    await this.presses('Send')
    await this.film().waitFor()
  }
  async watchesFilm() {
    await this.film().click()
    await this.filmIs('playing')
  }
  filmIs = (state: 'playing' | 'paused') =>
    expect
      .poll(() =>
        this.page
          .locator('video[controls]')
          .evaluate((film: HTMLVideoElement) => (film.paused ? 'paused' : 'playing')),
      )
      .toBe(state)
  /** The one video of all circles, with sound, in the message itself */
  seesTheCircleMove = () =>
    expect
      .poll(() =>
        this.page.locator('[data-message-id] video').evaluateAll((videos) =>
          videos.some((video) => {
            // A silent preview moves too, so a video counts only if it has its sound and has got
            // past its beginning.
            const { muted, paused, currentTime } = video as HTMLVideoElement
            return !muted && !paused && currentTime > 0
          }),
        ),
      )
      .toBe(true)
}

it('plays on while its listener reads along, walks through the app and starts something else', async () => {
  const ben = await Listener.signsIn('ben', crypto.randomUUID(), { hasTouch: true })
  await ben.opens('Grace Miller')
  const note = await ben.goesTo('Voice message')
  // Half of the 100 px is enough, since the browser may use up some of the movement before it
  // scrolls. The note must not have started from this touch.
  expect(await ben.scrollsOverTheWave(100)).toBeGreaterThan(50)
  expect(await note.getAttribute('aria-pressed')).toBe('false')
  await ben.plays('Voice message')
  await ben.hears('Grace Miller')
  await ben.dragsTheWaveTo(0.4)
  await ben.presses('Transcript')
  await ben.sees('So the fern is fine')
  await ben.leaves()
  await ben.hears('Grace Miller')

  await ben.opens('Анна Соколова')
  await ben.plays('Video note')
  await ben.seesTheCircleMove()
  await ben.hears('Анна Соколова')
})

it('sounds in one window at a time', async () => {
  const ben = await Listener.signsIn('ben', crypto.randomUUID())
  await ben.opens('Grace Miller')
  await ben.sendsFilm() // the notes are too short to wait for it
  const beside = await ben.opensWindow()
  await beside.isWith('Grace Miller')
  // The note is found in the second window before anything sounds, so each later click there
  // changes the player at once.
  const note = await beside.goesTo('Voice message')
  await ben.plays('Voice message')
  await ben.isPlaying()
  await note.click()
  await ben.isPaused()
  await ben.watchesFilm()
  await beside.isPaused()
  await note.click()
  await ben.filmIs('paused')
})
