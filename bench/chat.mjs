// An open chat of 20,000 messages: getting there, reading back, and what happens while it is open.
import { median, sinceTap, watchTap } from './stage.mjs'

const row = '[data-message-id]'
/**
 * Has to name the chat whose id `stage.signIn()` answers: `arriving` and `changing` open the one
 * and write to the other.
 */
const longest = 'Olivia Parker'
const another = 'Noah Reed'

/** Taps a chat that only the cache knows. Answers the ms until its messages are there. */
async function tap({ page }, name) {
  // Set before the click, as it catches only the next `pointerup`. It looks for a row at once, so
  // no message of another chat may still be in the page, or the time would end too early.
  await page.evaluate(watchTap, row)
  await page.getByRole('button', { name }).first().click()
  return page.evaluate(sinceTap)
}

/** Starts the client anew, and waits until the list is there and what it has put off is done. */
async function startAnew({ page, visit }) {
  await visit('/messenger')
  // `visit` has waited only for the first entry of the list; `shown[1]` waits for the list of 500.
  await page.evaluate(() => shown[1])
  await page.waitForTimeout(1500)
}

async function openLongChat(stage) {
  await startAnew(stage)
  return tap(stage, longest)
}

async function opening(stage) {
  await stage.signIn()
  const first = async () => {
    const times = []
    for (let run = 0; run < stage.runs; run += 1) times.push(await openLongChat(stage))
    return median(times)
  }
  // Opens another chat first, so that the code and views which any chat needs have already been
  // used when the long one is timed.
  const next = async () => {
    const times = []
    for (let run = 0; run < stage.runs; run += 1) {
      await startAnew(stage)
      await tap(stage, another)
      await stage.page.waitForTimeout(500)
      await stage.page.getByRole('button', { name: 'Back', exact: true }).click()
      // Rows left from the other chat would count as the long chat's messages.
      await stage.page.locator(row).first().waitFor({ state: 'detached' })
      await stage.page.waitForTimeout(500)
      times.push(await tap(stage, longest))
    }
    return median(times)
  }
  const line = (what, value, most) => ({ what, value, unit: 'ms', most })
  // The four series share one page and one processor rate, so they are awaited one after another.
  return [
    line('after another chat', await next(), 55),
    line('after another chat, 4 times slower', await stage.slowed(4, next), 115),
    line('first since the start', await first(), 55),
    line('first since the start, 4 times slower', await stage.slowed(4, first), 115),
  ]
}

const heapMegabytes = async ({ devtools }) => {
  // Without this, garbage not yet collected would count as memory in use.
  await devtools.send('HeapProfiler.collectGarbage')
  return (await devtools.send('Runtime.getHeapUsage')).usedSize / 1e6
}

/** In the page: notes each frame's length, and how far the message in the middle has moved in it. */
function watchFrames() {
  // Playwright sends this function to the page as text, so it can use only its own variables and
  // the page's globals.
  const frames = []
  let last = performance.now()
  let anchor
  let top = 0
  const note = (now) => {
    // A row that the list has taken out of the page has no place: NaN makes `moved` NaN as well,
    // which `scrolling` counts as a jump.
    const place = anchor?.isConnected ? anchor.getBoundingClientRect().top : NaN
    frames.push({ ms: now - last, moved: place - top })
    last = now
    // Written as a negation so that NaN also leads to a new anchor. A row at 710 is given up for
    // the one at height 300, and `top` is taken from the new row, so the change itself is no
    // movement.
    if (!(place > 100 && place < 700)) anchor = document.elementFromPoint(195, 300)?.closest('.row')
    top = anchor?.getBoundingClientRect().top
    frame = requestAnimationFrame(note)
  }
  let frame = requestAnimationFrame(note)
  globalThis.endFrames = () => {
    cancelAnimationFrame(frame)
    // The first frame had no anchor yet, so its `moved` is NaN and would be a false jump.
    return frames.slice(1)
  }
}

const topId = ({ page }) => page.locator(row).first().getAttribute('data-message-id').then(Number)

async function scrolling(stage) {
  await stage.signIn()
  const speed = 3000
  const runs = []
  // A third of the runs, rounded up: 9 give 3, and 1 still gives 1.
  for (let run = 0; run < Math.ceil(stage.runs / 3); run += 1) {
    await openLongChat(stage)
    const newest = await topId(stage)
    await stage.page.evaluate(watchFrames)
    // Scrolls towards older messages, 90,000 px at 3000 px a second, thus about 30 s; the answer
    // comes when the gesture has ended.
    await stage.devtools.send('Input.synthesizeScrollGesture', {
      x: 195,
      y: 300,
      yDistance: 90_000,
      speed,
      preventFling: true,
      gestureSourceType: 'mouse',
    })
    const frames = await stage.page.evaluate(() => endFrames())
    // A difference of ids, which equals the number of messages as far as the chat's ids follow one
    // another without gaps.
    const passed = newest - (await topId(stage))
    if (passed < 1000) throw new Error(`Only ${passed} messages were passed`)
    const count = (is) => frames.filter(is).length
    // A frame of 17 ms may move the row by (17 + 50) * 3 = 201 px down and 2 px up; anything else
    // is a jump. The comparison is negated so that NaN counts too.
    runs.push({
      longest: Math.max(...frames.map(({ ms }) => ms)),
      slow: (100 * count(({ ms }) => ms > 25)) / frames.length,
      // Where nothing is drawn there is no place either.
      jumps: count(({ ms, moved }) => !(moved >= -2 && moved <= (ms + 50) * (speed / 1000))),
      memory: await heapMegabytes(stage),
    })
  }
  // Taken for each figure apart, so the four may come from different runs.
  const middle = (key) => median(runs.map((run) => run[key]))
  return [
    { what: 'longest frame', value: middle('longest'), unit: 'ms', most: 50 },
    { what: 'frames over 25 ms', value: middle('slow'), unit: '%', most: 1 },
    { what: 'jumps of the reading place', value: middle('jumps'), most: 0 },
    { what: 'memory of the page after it', value: middle('memory'), unit: 'MB', most: 16 },
  ]
}

async function memory(stage) {
  await stage.signIn()
  await stage.visit('/messenger')
  await stage.page.evaluate(() => shown[1])
  await stage.page.waitForTimeout(3000)
  return [{ what: 'page with the list', value: await heapMegabytes(stage), unit: 'MB', most: 8 }]
}

async function arriving(stage) {
  const chat = await stage.signIn()
  const runs = []
  for (let run = 0; run < Math.ceil(stage.runs / 3); run += 1) {
    await openLongChat(stage)
    const field = stage.page.getByRole('textbox', { name: 'Message' })
    await field.click()
    // Lets the work of opening the chat end before the observers start.
    await stage.page.waitForTimeout(1000)
    await stage.page.evaluate(() => {
      const note = (type, list, options) =>
        new PerformanceObserver((entries) => list.push(...entries.getEntries())).observe({ type, ...options })
      note('longtask', (globalThis.tasks = []))
      // Quicker events are not reported, hence the 16 that `slowestKey` starts from.
      note('event', (globalThis.events = []), { durationThreshold: 16 })
    })
    const write = (user, where, times) =>
      stage.ask('POST', '/test/write', { user, ...where, body: 'Are you coming?', times, seconds: 5 })
    // 250 messages here and 5 times 50 from other peers make the 500.
    await write('peer_0', { conversation_id: chat }, 250)
    for (let peer = 1; peer <= 5; peer += 1) await write(`peer_${peer}`, { to: 'heavy' }, 50)
    // 60 characters, 80 ms apart, take about 4.8 s and so span the 5 s of writing.
    await field.pressSequentially('I am writing while they talk. '.repeat(2), { delay: 80 })
    await stage.page.getByText('Are you coming? 250').last().waitFor()
    await stage.page.waitForTimeout(2000)
    // Only the part of a task beyond 50 ms counts as blocked: one of 120 ms adds 70.
    runs.push(
      await stage.page.evaluate(() => ({
        blocked: tasks.reduce((sum, { duration }) => sum + duration - 50, 0),
        slowestKey: Math.max(
          16,
          ...events.filter(({ name }) => name === 'keydown').map((key) => key.duration),
        ),
      })),
    )
    await field.fill('')
  }
  return [
    { what: 'time blocked in all', value: median(runs.map(({ blocked }) => blocked)), unit: 'ms', most: 200 },
    {
      what: 'slowest key typed meanwhile',
      value: median(runs.map(({ slowestKey }) => slowestKey)),
      unit: 'ms',
      most: 50,
    },
  ]
}

/** In the page: notes which rows of the list are drawn anew. */
function watchDrawing() {
  const drawn = new Set()
  const visit = (vnode) => {
    if (Array.isArray(vnode)) return vnode.forEach(visit)
    const { component, children } = vnode ?? {}
    if (!component) return Array.isArray(children) && visit(children)
    const { render } = component
    // Vue calls `render` on the instance at each update, so the wrapper notes later drawings
    // without causing one. Components mounted afterwards are not wrapped.
    component.render = function (...given) {
      drawn.add(component)
      return render.apply(this, given)
    }
    visit(component.subTree)
  }
  visit(document.querySelector('#app')._vnode)
  const rows = [...document.querySelector('[data-message-id]').closest('.row').parentElement.children]
  globalThis.countDrawn = () => {
    const elements = [...drawn].map(({ subTree }) => subTree.el)
    // `contains` is also true for the row itself. A component around the rows, such as the list,
    // lies in none of them and is not counted.
    return rows.filter((row) => elements.some((one) => row.contains(one))).length
  }
}

async function changing(stage) {
  const chat = await stage.signIn()
  await openLongChat(stage)
  // Drawings that belong to the opening must be over before the wrappers are set.
  await stage.page.waitForTimeout(2000)
  const { data } = await stage.ask('GET', `/v1/chat/conversations/${chat}/messages?limit=5`)
  await stage.page.evaluate(watchDrawing)
  await stage.ask('POST', `/v1/chat/conversations/${chat}/messages/${data[2].id}/reactions`, {
    emoji: 'fire',
  })
  await stage.page.waitForTimeout(1000)
  const drawn = await stage.page.evaluate(() => countDrawn())
  // Zero would pass as "at most 1" although nothing had been measured.
  if (!drawn) throw new Error('The message has not changed')
  return [{ what: 'rows drawn anew', value: drawn, most: 1 }]
}

/**
 * The words given to `npm run bench` are looked for in these keys, and the measurements run in
 * this order on one stage.
 */
export const measurements = {
  'opening a chat of 20,000': opening,
  'scrolling up through 1,000 messages': scrolling,
  memory,
  '500 messages arriving in 5 s': arriving,
  'one changed message': changing,
}
