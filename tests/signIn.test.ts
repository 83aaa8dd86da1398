// Getting in: registering, the set-up steps, and each way to sign in.
import { beforeAll, expect, inject, it } from 'vitest'
import type { Browser, Page } from 'playwright-core'
import { openBrowser } from './browser'

/**
 * Provided to Vitest from outside the tests. Pages, the cookie and the direct calls to the service
 * share this base.
 */
const address = inject('address')
let browser: Browser
// One browser serves the whole file, and the guests are kept apart by contexts. `void` makes the
// hook give back nothing, since Vitest takes a returned function for a clean-up.
beforeAll(async () => void (browser = await openBrowser()))

/** Somebody with a browser of their own, in a world of their own. */
class Guest {
  constructor(private readonly page: Page) {}

  static async arrives(
    path = '/login',
    reducedMotion: 'reduce' | 'no-preference' = 'reduce',
  ): Promise<Guest> {
    const context = await browser.newContext({
      locale: 'en-GB',
      viewport: { width: 390, height: 844 },
      reducedMotion,
    })
    // The cookie is there before the first page is opened, so even the first request names the
    // guest's world.
    await context.addCookies([{ name: 'world', value: crypto.randomUUID(), url: address }])
    context.setDefaultTimeout(15_000)
    const guest = new Guest(await context.newPage())
    await guest.page.goto(address + path)
    return guest
  }

  presses = (name: string) => this.page.getByRole('button', { name, exact: true }).click()
  /**
   * Where several fields carry the label, the last one is meant. fill() replaces what was there,
   * so a second attempt needs no clearing.
   */
  writes = (label: string, text: string) => this.page.getByLabel(label, { exact: true }).last().fill(text)
  finds = (label: string) => this.page.getByLabel(label, { exact: true }).inputValue()
  sees = (text: string) => this.page.getByText(text).first().waitFor()
  /** The keys go on from there, and a screen reader says it. */
  startsAt = (heading: string) =>
    this.page.getByRole('heading', { name: heading }).and(this.page.locator(':focus')).waitFor()
  /**
   * Path and query have to match as a whole, so '/contacts' would not do for '/contacts?tab=new'.
   * A hash is ignored.
   */
  arrivesAt = (path: string) => this.page.waitForURL((url) => url.pathname + url.search === path)

  reloads = () => this.page.reload()
  /** The browser keeps the page for the way back. */
  async looksElsewhere() {
    await this.page.goto(`${address}/health`)
    await this.page.goBack({ waitUntil: 'commit' }) // it is not loaded again
  }

  /** Back to where the visit began; the sign-in is no place to return to. */
  async leaves() {
    // A new page begins at about:blank and arrives() adds one entry. One step back reaches the
    // blank page only if the sign-in has left no entry of its own in the history.
    await this.page.goBack()
    await expect.poll(() => this.page.url()).toBe('about:blank')
  }

  /**
   * Expects the sign-in page and ends at the first step of the set-up. 'Sign up' is pressed twice:
   * first to open the form, then to send it.
   */
  async registers(nickname: string, password: string) {
    await this.presses('Sign in with a password')
    await this.presses('Sign up')
    await this.sees('Choose a nickname and a password')
    // Made before the nickname is written and awaited after it: the answer could otherwise come
    // before anybody listens, while awaiting it here would wait for a request that nothing has set
    // off.
    const lookup = this.page.waitForResponse(/nickname-available/) // meanwhile the button rests
    await this.writes('Nickname', nickname)
    await lookup
    await this.writes('Password', password)
    await this.writes('Confirm your password', password)
    await this.presses('Sign up')
    await this.sees('Pick a nickname')
  }

  async givesPassword(nickname: string, password: string) {
    await this.writes('Nickname', nickname)
    await this.writes('Password', password)
    await this.presses('Sign in')
  }

  async entersNumber(number: string) {
    await this.writes('Phone number', number)
    await this.presses('Continue')
    await this.sees('Call this number')
  }

  /** Chooses a picture, moves the frame to its left end and answers the size of what was cut out. */
  async cutsPhoto(file: string) {
    const chooser = this.page.waitForEvent('filechooser')
    await this.presses('Tap to choose a photo')
    await (await chooser).setFiles(file)
    const done = this.page.getByRole('button', { name: 'Done' })
    await done.click({ trial: true }) // the picture is there
    // The window is 390 wide, so the drag begins in its middle and goes 175 pixels to the left.
    // The steps in between give the page a movement to follow instead of one jump.
    await this.page.mouse.move(195, 420)
    await this.page.mouse.down()
    await this.page.mouse.move(20, 420, { steps: 5 })
    await this.page.mouse.up()
    await done.click()
    const preview = this.page.getByRole('button', { name: 'Tap to choose a photo' }).locator('img')
    return preview.evaluate(async (image: HTMLImageElement) => {
      // Until the picture is decoded, its natural size may still read 0.
      await image.decode()
      return [image.naturalWidth, image.naturalHeight]
    })
  }

  async picks(row: string, choice: string) {
    await this.page.getByRole('button', { name: row }).click()
    // The choice is looked for in the dialog alone, and by the beginning of its name, so it may
    // have an explanation after it.
    await this.page
      .getByRole('dialog')
      .getByRole('button', { name: new RegExp(`^${choice}`) })
      .click()
  }

  async pressesTwice(name: string) {
    await this.page.getByRole('button', { name, exact: true }).dblclick()
  }

  /** How many requests to such a path are sent meanwhile. */
  async counts(path: string, work: () => Promise<void>) {
    let count = 0
    // The listener is set before the work begins, so a request sent at once is counted too. The
    // path has to end the address: one with a query after it does not count.
    this.page.on('request', (request) => (count += request.url().endsWith(path) ? 1 : 0))
    await work()
    return count
  }

  /** A device that makes passkeys and lets its owner through at once. */
  async getsAuthenticator() {
    // Virtual authenticators belong to Chromium's DevTools protocol, and WebAuthn has to be
    // enabled before one can be added. The resident key lets a passkey be found without a
    // nickname, and the verified user answers the check that would otherwise need a finger or a
    // face.
    const devtools = await this.page.context().newCDPSession(this.page)
    await devtools.send('WebAuthn.enable')
    await devtools.send('WebAuthn.addVirtualAuthenticator', {
      options: {
        protocol: 'ctap2',
        transport: 'internal',
        hasResidentKey: true,
        hasUserVerification: true,
        isUserVerified: true,
      },
    })
  }

  /** Turns one of the local service's switches. */
  async switches(name: string, data: object) {
    // The page's request context shares its cookies, so the switch arrives with the world of this
    // guest.
    const response = await this.page.request.post(`${address}/api/test/${name}`, { data })
    expect(response.ok()).toBe(true)
  }

  /** The own account as the service has it. */
  async account() {
    // The key is found by its ending, so whatever stands before 'auth_token' does not matter.
    // Without a sign-in there is no token, and the service gets 'Bearer undefined'.
    const token = await this.page.evaluate(
      () => Object.entries(localStorage).find(([key]) => key.endsWith('auth_token'))?.[1],
    )
    const response = await this.page.request.get(`${address}/api/v1/users/me`, {
      headers: { Authorization: `Bearer ${token}` },
    })
    return response.json()
  }
}

it('registers somebody new, whose photo and choices arrive in the messenger with them', async () => {
  // The one guest here who has not asked for reduced motion, so these steps also run with their
  // animations.
  const kasia = await Guest.arrives('/login', 'no-preference')
  await kasia.registers('kasia', 'secret1')
  await kasia.presses('Continue')

  expect(await kasia.cutsPhoto('service/pictures/city.jpg')).toEqual([800, 800])
  await kasia.writes('First name', 'Kasia')
  // The second click must not skip a step: the next line needs the email field to be there.
  await kasia.pressesTwice('Continue')
  await kasia.writes('Email', 'kasia@')
  await kasia.presses('Continue')
  await kasia.startsAt('Who can see you')
  await kasia.picks('Who can view my profile', 'Everyone')
  await kasia.presses('Finish')
  await kasia.sees('This email was not accepted')
  // The refusal at the end has led back to the email. The visibility is not picked again
  // afterwards, yet 'everyone' is expected in the account, so the earlier choices must survive the
  // correction.
  await kasia.writes('Email', 'kasia@example.com')
  await kasia.presses('Continue')
  await kasia.presses('Finish')
  await kasia.arrivesAt('/messenger')
  expect(await kasia.account()).toMatchObject({
    nickname: 'kasia',
    first_name: 'Kasia',
    avatar_media_id: expect.stringMatching(/./),
    profile_visibility: 'everyone',
    avatar_visibility: 'friends',
    profile_completed: true,
  })
})

it('keeps a set-up through a reload and another website, and shows the next person an empty one', async () => {
  const guest = await Guest.arrives()
  await guest.registers('first', 'secret1')
  await guest.presses('Continue')
  await guest.writes('First name', 'First')
  await guest.presses('Continue')
  await guest.writes('Email', 'first@') // what an address is, the service decides
  await guest.presses('Continue')
  await guest.sees('Who can see you')
  await guest.reloads()
  await guest.sees('Who can see you')
  await guest.looksElsewhere()
  await guest.sees('Who can see you')
  // Four steps back: from the visibility to the email, the name, the nickname and then the
  // sign-in.
  for (const back of ['← Back', '← Back', '← Back', '← Back to sign-in']) await guest.presses(back)

  // It is the same browser with the same storage, so anything left over from the first person
  // would show up in the fields below.
  await guest.registers('second', 'secret2')
  await expect.poll(() => guest.finds('Enter a nickname')).toBe('second') // the service tells it
  await guest.presses('Continue')
  expect(await guest.finds('First name')).toBe('')
  await guest.presses('Skip')
  expect(await guest.finds('Email')).toBe('')
})

it('signs in with a wrong and then the right password, and shows the page that was wanted', async () => {
  const anna = await Guest.arrives('/contacts?tab=new')
  await anna.presses('Sign in with a password')
  await anna.givesPassword('anna', 'anna321')
  await anna.sees("Oops, anna, I can't let you in")
  // A refusal leaves both fields as they were typed, so a small slip can be corrected.
  expect([await anna.finds('Nickname'), await anna.finds('Password')]).toEqual(['anna', 'anna321'])
  await anna.givesPassword('anna', 'anna123')
  await anna.arrivesAt('/contacts?tab=new')
  await anna.leaves()
})

it('asks once, however often the button is pressed on a slow connection', async () => {
  const anna = await Guest.arrives()
  await anna.presses('Sign in with a password')
  // The answer is held back for 1.5 seconds, so the second press falls into the time when the
  // first request is still under way.
  await anna.switches('fault', { path: 'auth/login', delay: 1500 })
  const requests = await anna.counts('/auth/login', async () => {
    await anna.writes('Nickname', 'anna')
    await anna.writes('Password', 'anna123')
    await anna.pressesTwice('Sign in')
    await anna.arrivesAt('/messenger')
  })
  expect(requests).toBe(1)
})

it('signs in by a call from a known number, though the phone has dropped the page meanwhile', async () => {
  const maxim = await Guest.arrives()
  await maxim.entersNumber('999 000 01 02')
  // Zero new checks means that the reload has taken up the pending one. A new check would make a
  // call to the first number worthless.
  const newChecks = await maxim.counts('/callcheck/init', async () => {
    await maxim.reloads()
    await maxim.sees('Call this number')
  })
  expect(newChecks).toBe(0)
  await maxim.switches('call', { phone: '+79990000102' })
  await maxim.arrivesAt('/messenger')
  expect(await maxim.account()).toMatchObject({ nickname: 'maxim' })
})

it('offers a new account for an unknown number, and keeps the number when a call came too late', async () => {
  const guest = await Guest.arrives()
  await guest.entersNumber('+375 29 765 43 21')
  await guest.switches('call', { phone: '+375297654321', expired: true })
  await guest.sees("Time's up")
  await guest.presses('Try again')
  // The number was entered with its country code and comes back as the national part, grouped:
  // +375 29 765 43 21 becomes (29) 765-43-21.
  expect(await guest.finds('Phone number')).toBe('(29) 765-43-21')
  await guest.presses('Continue')
  await guest.sees('Call this number')
  await guest.switches('call', { phone: '+375297654321' })
  await guest.presses('Create a new account')
  await guest.sees('Pick a nickname')
  expect(await guest.account()).toMatchObject({ phone: '+375297654321' })
})

it('creates a passkey, signs in with it, and says when the service does not know it', async () => {
  const guest = await Guest.arrives()
  await guest.getsAuthenticator()
  // The device holds no passkey yet, so this attempt has to end with a message and leave the way
  // to sign up open.
  await guest.presses('Sign in with a passkey')
  await guest.sees('Sign-in cancelled')
  await guest.presses('Sign up with a passkey')
  await guest.sees('Pick a nickname')
  // Kept for comparison: the same id after the second sign-in proves that it led to this account
  // and not to another new one.
  const { id } = await guest.account()

  await guest.presses('← Back to sign-in')
  await guest.presses('Sign in with a passkey')
  await guest.sees('Pick a nickname')
  expect(await guest.account()).toMatchObject({ id })

  await guest.presses('← Back to sign-in')
  // The service forgets its accounts while the device keeps its passkey, so the device still
  // answers and the service has to refuse.
  await guest.switches('reset', {})
  await guest.presses('Sign in with a passkey')
  await guest.sees('No passkey found')
})
