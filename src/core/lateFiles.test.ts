import { beforeEach, expect, it, vi } from 'vitest'
import { loadLateFiles } from './lateFiles'

let asked: string[]
let isLineUp: boolean
/** The server lacks the files, and answers with the page. */
let sendsPage: boolean

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
  isLineUp = true
  sendsPage = false
  vi.stubGlobal('fetch', () => (isLineUp ? Promise.resolve(new Response()) : Promise.reject(new TypeError())))
  const linkTo = (address: string) => `<link rel="modulepreload" href="${address}">`
  document.head.innerHTML = linkTo('http://localhost/kit.js')
  document.body.innerHTML = `<template>${['/a.js', '/kit.js', '/b.js', '/c.js'].map(linkTo).join('')}</template>`
  vi.spyOn(document.head, 'append').mockImplementation((node) => {
    const link = node as HTMLLinkElement
    link.remove()
    asked.push(link.getAttribute('href')!)
    vi.spyOn(link, 'sheet', 'get').mockReturnValue({
      cssRules: { length: sendsPage ? 0 : 9 },
    } as CSSStyleSheet)
    setTimeout(() => link.dispatchEvent(new Event(isLineUp ? 'load' : 'error')), 100)
  })
  return () => void vi.useRealTimers()
})

it('fetches the files one after another, but none that is there', async () => {
  const loaded = loadLateFiles()
  await vi.advanceTimersByTimeAsync(3150)
  expect(asked).toEqual(['/a.js', '/b.js'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toEqual(['/a.js', '/b.js', '/c.js'])
  expect(await loaded).toBe(true)
})

it('loses one file at the most when the line breaks off, and asks for it again', async () => {
  isLineUp = false
  const loaded = loadLateFiles()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toEqual(['/a.js'])
  isLineUp = true
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked).toEqual(['/a.js', '/b.js', '/c.js', '/a.js'])
  expect(await loaded).toBe(true)
})

it('takes no page for styles', async () => {
  document.body.innerHTML = '<template><link rel="stylesheet" href="/a.css"></template>'
  sendsPage = true
  const loaded = loadLateFiles()
  await vi.advanceTimersByTimeAsync(3500)
  sendsPage = false
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toEqual(['/a.css', '/a.css'])
  expect(await loaded).toBe(true)
})
