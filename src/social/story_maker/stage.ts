// What can be moved on the stage, whoever moves it: fingers, a mouse, its wheel or the keys.
import { clamp, storySize, type Size, type StoryEditorMode, type StoryEdits } from './storyEdits'

/** The largest stage in the story's shape that fits. */
export function fitStage(room: Size): Size {
  const shape = storySize.width / storySize.height
  const width = Math.max(1, Math.floor(Math.min(room.width, room.height * shape)))
  return { width, height: Math.floor(width / shape) }
}

/** x and y are shares of the stage. */
export interface Place {
  x: number
  y: number
  size: number
  /** In degrees */
  turn: number
}

export interface Movable {
  place: Place
  /** Puts it as near to the place as it may go. */
  put(place: Place): void
}

export function movableOf(
  edits: StoryEdits,
  mode: StoryEditorMode,
  activeTextId: string | null,
): Movable | null {
  if (mode === 'view') {
    const { bgOffsetX: x, bgOffsetY: y, bgZoom: size, bgRotate: turn } = edits
    return {
      place: { x, y, size, turn },
      put(place) {
        edits.bgOffsetX = clamp(place.x, -0.6, 0.6)
        edits.bgOffsetY = clamp(place.y, -0.6, 0.6)
        edits.bgZoom = clamp(place.size, 1, 4)
        edits.bgRotate = place.turn
      },
    }
  }
  const { overlay } = edits
  if (mode === 'overlay' && overlay) {
    const { x, y, widthUnit: size } = overlay
    return {
      place: { x, y, size, turn: 0 },
      put(place) {
        overlay.x = clamp(place.x, 0, 1)
        overlay.y = clamp(place.y, 0, 1)
        overlay.widthUnit = clamp(place.size, 0.12, 0.9)
      },
    }
  }
  const text = mode === 'text' && edits.texts.find(({ id }) => id === activeTextId)
  if (!text) return null
  return {
    place: { x: text.x, y: text.y, size: 1, turn: 0 },
    put(place) {
      text.x = clamp(place.x, -0.1, 1.1)
      text.y = clamp(place.y, -0.1, 1.1)
    },
  }
}
