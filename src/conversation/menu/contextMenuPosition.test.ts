// @vitest-environment node
import { expect, it } from 'vitest'
import { computeContextMenuPosition, type Anchor, type Room, type Sizes } from './contextMenuPosition'

/**
 * With the margin of 12 at each end, the menu and the bar have from 12 to 788 to stand in here.
 */
const phone: Room = { width: 390, top: 0, bottom: 800 }
/**
 * Both bubbles are 198 wide and stand 12 from their sender's edge: the left one begins at 12, the
 * own one ends at 378, which is 390 - 12.
 */
const bubble = (top: number, bottom: number, isOwn = false): Anchor => ({
  message: isOwn ? { left: 180, right: 378, top, bottom } : { left: 12, right: 210, top, bottom },
  isOwn,
})
/**
 * Wider than the least width of 200 and higher than the 280 that counts before measuring, so both
 * sizes show in the results.
 */
const tall = { menuWidth: 220, menuHeight: 350 }

/**
 * Each place is written as left, then top, and `room` is the greatest height of the menu. For the
 * point at y 790, the menu moves up to 788 - 280 = 508, the bar to 508 - 10 - 52 = 446, and 788 -
 * 508 = 280 is left.
 */
const cases: [string, Anchor, Room, Sizes, { bar: string; menu: string; room: string }][] = [
  ['hangs from the pointer', { x: 100, y: 300 }, phone, {}, { bar: '98 238', menu: '100 300', room: '488' }],
  ['leaves room for the bar', { x: 100, y: 30 }, phone, {}, { bar: '98 12', menu: '100 74', room: '714' }],
  ['stays above the edge', { x: 100, y: 790 }, phone, {}, { bar: '98 446', menu: '100 508', room: '280' }],
  [
    'stays above the keyboard, below the status bar',
    { x: 100, y: 30 },
    { width: 390, top: 47, bottom: 500 },
    {},
    { bar: '98 59', menu: '100 121', room: '367' },
  ],
  [
    'scrolls when it is too tall',
    { x: 0, y: 400 },
    { width: 390, top: 0, bottom: 160 },
    tall,
    { bar: '12 12', menu: '12 74', room: '120' },
  ],
  [
    'keeps to the window on its right',
    { x: 380, y: 300 },
    phone,
    tall,
    { bar: '98 238', menu: '158 300', room: '488' },
  ],
  [
    'fits a window narrower than the bar',
    { x: 200, y: 300 },
    { ...phone, width: 300 },
    {},
    { bar: '12 238', menu: '88 300', room: '488' },
  ],
  ['stands around a message', bubble(200, 260), phone, tall, { bar: '12 138', menu: '12 270', room: '518' }],
  [
    'keeps to the side of its sender',
    bubble(200, 260, true),
    phone,
    tall,
    { bar: '98 138', menu: '158 270', room: '518' },
  ],
  [
    'stands above a low message',
    bubble(700, 760),
    phone,
    tall,
    { bar: '12 278', menu: '12 340', room: '448' },
  ],
  [
    'covers what fills the window',
    bubble(60, 780),
    phone,
    tall,
    { bar: '12 12', menu: '12 438', room: '350' },
  ],
]
it.each(cases)('%s', (_name, anchor, room, sizes, expected) => {
  const { reaction, menu } = computeContextMenuPosition(anchor, room, sizes)
  // The units go, so that the table can hold bare numbers.
  const plain = (text: string) => text.replaceAll('px', '')
  expect({
    bar: plain(`${reaction.left} ${reaction.top}`),
    menu: plain(`${menu.left} ${menu.top}`),
    room: plain(menu.maxHeight),
  }).toEqual(expected)
})
