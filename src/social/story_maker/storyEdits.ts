// What somebody has made of a photo before it becomes a story. Places and sizes are shares of the stage's width and height:
// the same record is drawn on any screen and into the published picture.

export interface Size {
  width: number
  height: number
}

export interface StoryOverlay {
  file: File
  previewUrl: string
  /** Its middle */
  x: number
  y: number
  widthUnit: number
  /** In degrees */
  rotation: number
}

export interface StoryPoint {
  x: number
  y: number
}

export interface StoryStroke {
  id: string
  color: string
  widthUnit: number
  points: StoryPoint[]
}

export interface StoryText {
  id: string
  text: string
  /** Its middle */
  x: number
  y: number
  scale: number
  color: string
  bold: boolean
}

export interface StoryEdits {
  bgZoom: number
  /** In degrees; turned twice round it is 720. */
  bgRotate: number
  bgOffsetX: number
  bgOffsetY: number
  overlay: StoryOverlay | null
  strokes: StoryStroke[]
  texts: StoryText[]
}

/** What the next stroke is drawn with */
export type Pen = Pick<StoryStroke, 'color' | 'widthUnit'>

/** What the fingers on the stage move, draw or write. */
export type StoryEditorMode = 'view' | 'overlay' | 'draw' | 'text'

export const storySize: Size = { width: 1080, height: 1920 }
export const storyPalette = ['#ffffff', '#000000', '#f43f5e', '#f59e0b', '#22c55e', '#3b82f6', '#a855f7']
/** Of the stage's width, for a text of scale 1 */
export const textShare = 64 / storySize.width
/** What both the stage and the published picture write with */
export const textFont = 'system-ui, -apple-system, sans-serif'
export const textScales = { smallest: 0.5, largest: 3, step: 0.15 }
export const strokeWidths = { smallest: 0.006, usual: 0.016, largest: 0.04 }

export const firstPen: Pen = { color: storyPalette[0]!, widthUnit: strokeWidths.usual }

export const clamp = (value: number, min: number, max: number): number => Math.min(Math.max(value, min), max)

export const newStoryEditId = (): string =>
  `st-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`

export const createStoryEdits = (): StoryEdits => ({
  bgZoom: 1,
  bgRotate: 0,
  bgOffsetX: 0,
  bgOffsetY: 0,
  overlay: null,
  strokes: [],
  texts: [],
})

export const createStoryText = (text: string): StoryText => ({
  id: newStoryEditId(),
  text,
  x: 0.5,
  y: 0.5,
  scale: 1,
  color: storyPalette[0]!,
  bold: false,
})

export const createStoryOverlay = (file: File): StoryOverlay => ({
  file,
  previewUrl: URL.createObjectURL(file),
  x: 0.5,
  y: 0.5,
  widthUnit: 0.5,
  rotation: 0,
})

/** Whether the photo must be drawn anew. A zoom that a pinch leaves behind unseen does not count. */
export const isStoryEdited = (edits: StoryEdits): boolean =>
  edits.bgZoom > 1.001 ||
  edits.bgRotate !== 0 ||
  edits.bgOffsetX !== 0 ||
  edits.bgOffsetY !== 0 ||
  edits.overlay !== null ||
  edits.strokes.length > 0 ||
  edits.texts.length > 0
