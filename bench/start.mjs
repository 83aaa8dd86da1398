// How soon there is something to use, beside an empty page on the same footing that is opened in turn with it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { median, sinceTap, watchTap } from './stage.mjs'

/** Scripts and styles that the page asked for before its content was there, in KB as they travel */
async function transferred({ page, site }, until) {
  const paths = await page.evaluate(
    (end) =>
      performance
        .getEntriesByType('resource')
        .filter(({ name, startTime }) => startTime < end && /\.(js|css)$/.test(name))
        .map(({ name }) => new URL(name).pathname),
    until,
  )
  const sizes = [...new Set(paths)].map((path) => gzipSync(readFileSync(join(site, path))).length)
  return { files: sizes.length, kilobytes: sizes.reduce((sum, size) => sum + size, 0) / 1000 }
}

async function firstVisit(stage) {
  const visit = async (path) => {
    await stage.forgetEverything()
    return stage.visit(path)
  }
  const floors = []
  const times = []
  const loads = []
  for (let run = 0; run < stage.runs; run += 1) {
    floors.push(await visit('/floor/'))
    times.push(await visit('/'))
    loads.push(await transferred(stage, times.at(-1)))
  }
  return [
    { what: 'usable', value: median(times), unit: 'ms', floor: median(floors), mostFloors: 1.7 },
    { what: 'JS and CSS', value: median(loads.map(({ kilobytes }) => kilobytes)), unit: 'KB', most: 200 },
    { what: 'files of them', value: median(loads.map(({ files }) => files)), most: 10 },
  ]
}

/** From the tap on "Sign in" to the first chats, with a new database. */
async function signingIn({ page, runs, visit, forgetEverything }) {
  const times = []
  for (let run = 0; run < runs; run += 1) {
    await forgetEverything()
    await visit('/')
    const press = (name) => page.getByRole('button', { name, exact: true }).click()
    await press('Sign in with a password')
    await page.getByLabel('Nickname').fill('anna')
    await page.getByLabel('Password', { exact: true }).fill('anna123')
    await page.evaluate(watchTap, '[aria-setsize]')
    await press('Sign in')
    times.push(await page.evaluate(sinceTap))
  }
  return [{ what: 'chats legible', value: median(times), unit: 'ms', most: 500 }]
}

async function reload(stage) {
  await stage.signIn()
  const floors = []
  const first = []
  const all = []
  for (let run = -2; run < stage.runs; run += 1) {
    const floor = await stage.visit('/floor/')
    // What the service says comes too late to be waited for.
    await stage.ask('POST', '/test/fault', { method: 'GET', path: '/conversations$', delay: 3000 })
    const time = await stage.visit('/messenger')
    const whole = await stage.page.evaluate(() => shown[1])
    if (run < 0) continue // the browser has yet to keep the compiled scripts
    floors.push(floor)
    first.push(time)
    all.push(whole)
  }
  const line = (what, times) => ({
    what,
    value: median(times),
    unit: 'ms',
    floor: median(floors),
    mostFloors: 5,
  })
  return [line('chats legible', first), line('all 500 in the list', all)]
}

export const measurements = {
  'first visit, sign-in screen': firstVisit,
  'signing in for the first time': signingIn,
  'reload, signed in': reload,
  'reload, signed in, 4 times slower': (stage) => stage.slowed(4, () => reload(stage)),
}
