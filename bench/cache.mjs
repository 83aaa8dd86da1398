// The local database with 60,000 messages, without the client around it.
import { median } from './stage.mjs'

/**
 * Needs `stage.signIn()` first: it fills the cache that the runs read, and its id picks the chat.
 */
async function database(stage) {
  const chat = await stage.signIn()
  const opened = []
  const reads = []
  for (let run = 0; run < stage.runs; run += 1) {
    await stage.page.goto('about:blank')
    await stage.open('/cache/')
    // Each run loads the page anew, so it opens the database before reading. The last run's page
    // stays open for the 100 writes below, whose median is index 100 >> 1 = 50.
    opened.push(await stage.page.evaluate(() => cache.open()))
    reads.push(await stage.page.evaluate((id) => cache.read(id), chat))
  }
  const { writes, longestTask } = await stage.page.evaluate((id) => cache.write(id, 100), chat)
  return [
    { what: 'opened', value: median(opened), unit: 'ms', most: 300 },
    { what: 'newest 50 of 20,000 read', value: median(reads.map(({ ms }) => ms)), unit: 'ms', most: 15 },
    { what: 'queries for them', value: Math.max(...reads.map(({ queries }) => queries)), most: 3 },
    { what: 'one message written', value: median(writes), unit: 'ms', most: 5 },
    { what: 'longest task of the page while writing', value: longestTask, unit: 'ms', most: 50 },
  ]
}

export const measurements = { database }
