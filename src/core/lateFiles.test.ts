/*
 * Checks that the late files arrive one by one and that failures are made up for. `sent` decides
 * what the stubbed server answers, a replaced `append` plays the browser that loads a link, and
 * `asked` records each link put into the head. Faked time drives the start delay, the loads of 100
 * ms and the growing pauses.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { loadLateFiles } from './lateFiles'

let asked: string[]
/** What comes for a file: nothing while the line is down, a page from some servers that lack it */
let sent: 'text/javascript' | 'text/html' | null

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
  sent = 'text/javascript'
  vi.stubGlobal('fetch', async () => {
    if (!sent) throw new TypeError()
    return new Response('', { headers: { 'Content-Type': sent } })
  })
  const linkTo = (address: string) => `<link rel="modulepreload" href="${address}">`
  // Already in place, under a full address: the lookup compares only the end of `href`, so
  // `/kit.js` in the template is skipped.
  document.head.innerHTML = linkTo('http://localhost/kit.js')
  document.body.innerHTML = `<template>${['/a.js', '/kit.js', '/b.js', '/c.js'].map(linkTo).join('')}</template>`
  const failed = new Set<string>() // the browser never asks again for these scripts
  vi.spyOn(document.head, 'append').mockImplementation((node) => {
    const link = node as HTMLLinkElement
    const path = link.getAttribute('href')!
    // A real `append` would move the link out of the template; without this the loop would find
    // the same one again.
    link.remove()
    asked.push(path)
    // Fixed at the moment of asking: a page in place of styles gives a sheet without rules.
    vi.spyOn(link, 'sheet', 'get').mockReturnValue({
      cssRules: { length: sent === 'text/html' ? 0 : 9 },
    } as CSSStyleSheet)
    if (link.rel === 'modulepreload' && sent !== 'text/javascript') failed.add(path)
    setTimeout(() => link.dispatchEvent(new Event(failed.has(path) ? 'error' : 'load')), 100)
  })
  return () => void vi.useRealTimers()
})

it('fetches the files one after another, but none that is there', async () => {
  const loaded = loadLateFiles()
  // The first file starts at 3000 ms and loads by 3100, the second by 3200, so the third isn't
  // asked for yet.
  await vi.advanceTimersByTimeAsync(3150)
  expect(asked).toEqual(['/a.js', '/b.js'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toEqual(['/a.js', '/b.js', '/c.js'])
  expect(await loaded).toBe(true)
})

it.each([
  ['the line was down', null],
  ['the server sent a page', 'text/html'],
] as const)(
  'has every script though %s, in browsers that never ask again for one that failed, too',
  async (_, instead) => {
    sent = instead
    const loaded = loadLateFiles()
    // Tries fail at 3, 4, 6, 10, 18 and 34 s as the pause doubles; the next comes at 66 s. None
    // puts a script link into the head, where one failure would be final.
    await vi.advanceTimersByTimeAsync(60_000)
    sent = 'text/javascript'
    await vi.advanceTimersByTimeAsync(60_000)
    expect(asked).toEqual(['/a.js', '/b.js', '/c.js'])
    expect(await loaded).toBe(true)
  },
)

it('takes no page for styles', async () => {
  document.body.innerHTML = '<template><link rel="stylesheet" href="/a.css"></template>'
  sent = 'text/html'
  const loaded = loadLateFiles()
  // The load event at 3100 ms brought an empty sheet, so the link waits 1000 ms and is asked for
  // again at 4100.
  await vi.advanceTimersByTimeAsync(3500)
  sent = 'text/javascript'
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toEqual(['/a.css', '/a.css'])
  expect(await loaded).toBe(true)
})
