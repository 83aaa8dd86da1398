/*
 * Checks the stage from its measures up to the gestures: the size that fits a room, the bounds for
 * whatever is moved, what counts as an edit, and fingers that pinch and turn. The gestures get
 * real pointer events: the first touch goes to `hold`, the rest through the document, where
 * useFingers listens. Moves are told once a frame, so a test either waits for `drawn` or lifts a
 * finger, which tells the last move at once.
 */
import { effectScope, reactive } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { fitStage, movableOf, type Place } from './stage'
import { createStoryEdits, createStoryOverlay, createStoryText, isStoryEdited } from './storyEdits'
import { useStageGestures } from './useStageGestures'

// A room of 1000 x 1000 allows 1000 * 1080 / 1920 = 562.5, cut to 562, and 562 / 0.5625 gives 999.
// No room at all still yields one pixel.
it.each([
  [1000, 1000, 562, 999],
  [300, 900, 300, 533],
  [0, 0, 1, 1],
])('fits the stage into %i x %i', (width, height, stageWidth, stageHeight) => {
  expect(fitStage({ width, height })).toEqual({ width: stageWidth, height: stageHeight })
})

const photo = new File(['x'], 'photo.jpg', { type: 'image/jpeg' })
function everything() {
  vi.stubGlobal('URL', { createObjectURL: () => 'blob:photo', revokeObjectURL: () => {} })
  const text = createStoryText('Hello')
  return { ...createStoryEdits(), overlay: createStoryOverlay(photo), texts: [text] }
}

// Only the photo keeps its turn, and without a limit. A text ignores size and turn, so they read 1
// and 0 whatever was put.
it.each([
  ['view', { x: -0.6, y: 0.6, size: 4, turn: 720 }, { x: 0.2, y: 0.2, size: 1, turn: 0 }],
  ['overlay', { x: 0, y: 1, size: 0.9, turn: 0 }, { x: 0.2, y: 0.2, size: 0.12, turn: 0 }],
  ['text', { x: -0.1, y: 1.1, size: 1, turn: 0 }, { x: 0.2, y: 0.2, size: 1, turn: 0 }],
] as const)('keeps what is moved in the mode %s within its bounds', (mode, far, small) => {
  const edits = everything()
  const put = (place: Place) => {
    movableOf(edits, mode, edits.texts[0]!.id)!.put(place)
    // The place is a copy from when the movable was made, so the result has to be read from a new
    // one.
    return movableOf(edits, mode, edits.texts[0]!.id)!.place
  }
  expect(put({ x: -9, y: 9, size: 9, turn: 720 })).toEqual(far)
  expect(put({ x: 0.2, y: 0.2, size: 0.01, turn: 0 })).toEqual(small)
})

it.each([
  [{}, false],
  [{ bgZoom: 1.0005 }, false],
  [{ bgZoom: 1.01 }, true],
  [{ bgRotate: 0.1 }, true],
  [{ bgOffsetY: -0.01 }, true],
  [{ texts: [createStoryText('')] }, true],
  [{ strokes: [{ id: 'st-1', color: '#ffffff', widthUnit: 0.016, points: [{ x: 0, y: 0 }] }] }, true],
])('counts %j as edited: %s', (edits, edited) => {
  expect(isStoryEdited({ ...createStoryEdits(), ...edits })).toBe(edited)
})

const scopes: ReturnType<typeof effectScope>[] = []
// Stopping a scope lets go of the fingers and their listeners on the document; otherwise the next
// test's events would reach this one's gestures too.
afterEach(() => scopes.splice(0).forEach((scope) => scope.stop()))

/** A stage of 400 x 800 and two fingers, or more */
function touched() {
  const edits = reactive(createStoryEdits())
  const scope = effectScope()
  scopes.push(scope)
  const gestures = scope.run(() =>
    useStageGestures({
      size: () => ({ width: 400, height: 800 }),
      edits: () => edits,
      mode: () => 'view',
      activeTextId: () => null,
    }),
  )!
  const event = (type: string, pointerId: number, clientX = 0, clientY = 0) =>
    new PointerEvent(type, { pointerId, clientX, clientY, pointerType: 'touch' })
  return {
    edits,
    down: (finger: number, x: number, y: number) => gestures.hold(event('pointerdown', finger, x, y)),
    move: (finger: number, x: number, y: number) =>
      document.dispatchEvent(event('pointermove', finger, x, y)),
    up: (finger: number) => document.dispatchEvent(event('pointerup', finger)),
    // This frame is requested after the move's own, so the move has been told by the time it
    // resolves.
    drawn: () => new Promise(requestAnimationFrame),
  }
}

it('moves, zooms and turns the photo with two fingers, and not with one', async () => {
  const { edits, down, move, up, drawn } = touched()
  down(1, 100, 400)
  move(1, 300, 400)
  await drawn()
  expect(isStoryEdited(edits)).toBe(false)

  // The distance grows from 100 to 200, so the zoom is 2. The middle goes from 350 to 400, and 50
  // of 400 pixels is 0.125.
  down(2, 400, 400)
  move(2, 500, 400) // twice as far apart
  up(2)
  expect(edits).toMatchObject({ bgZoom: 2, bgRotate: 0, bgOffsetX: 0.125, bgOffsetY: 0 })
  move(1, 0, 0)
  await drawn()
  expect(edits.bgOffsetX).toBe(0.125)
})

it('turns the photo twice round with fingers that do', async () => {
  const { edits, down, move, up, drawn } = touched()
  down(1, 200, 400)
  down(2, 300, 400)
  // Each step is 30 degrees. The angle jumps at half a turn, but the small differences add up to
  // 24 * 30 = 720.
  for (let step = 1; step <= 24; step += 1) {
    const angle = (step * Math.PI) / 6
    move(2, 200 + 100 * Math.cos(angle), 400 + 100 * Math.sin(angle))
    await drawn()
  }
  up(1)
  expect(edits.bgRotate).toBeCloseTo(720)
})
