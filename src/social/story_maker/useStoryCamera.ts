// The camera behind the page for as long as the calling component is there: a photo for a tap, a video for as long as the
// shutter is held.
import { onScopeDispose, ref } from 'vue'
import { triggerHaptic } from '@/core/haptics'
import { whenInterrupted } from '@/core/onCall'
import { blobOf } from '@/core/platform/base64'
import { CameraRecorder, type CameraFacing } from '@/core/platform/cameraRecorder'
import { inTurn } from '@/core/platform/deviceTurns'
import { listenTo } from '@/core/platform/listener'
import { readRecordedVideo } from '@/core/platform/recordedVideo'

interface Options {
  onPhoto: (photo: File) => void
  /** The poster's address is the receiver's to release; it is empty when the camera gave none. */
  onVideo: (video: File, posterUrl: string) => void
  onFail: () => void
}

const holdMs = 350
const tickMs = 500
const longestSec = 60
/** Some phones do not tell when their picture is there. */
const previewMs = 900
const ignore = () => {}

async function takePicture(name: string): Promise<File> {
  const type = 'image/jpeg'
  return new File([await blobOf((await CameraRecorder.capturePhoto()).base64, type)], name, { type })
}

/** Whatever it is doing. */
async function turnOff(): Promise<void> {
  await CameraRecorder.discardRecording().catch(ignore)
  await CameraRecorder.stopPreview().catch(ignore)
}

export function useStoryCamera({ onPhoto, onVideo, onFail }: Options) {
  const isUnavailable = ref(false)
  const isPreviewShown = ref(false)
  const isHolding = ref(false)
  const isRecording = ref(false)
  /** What was taken is on its way. */
  const isSaving = ref(false)
  const seconds = ref(0)

  let facing: CameraFacing = 'environment'
  let isGone = false
  let holdTimer: ReturnType<typeof setTimeout> | undefined
  let previewTimer: ReturnType<typeof setTimeout> | undefined
  let ticks: ReturnType<typeof setInterval> | undefined

  const showPreview = () => {
    clearTimeout(previewTimer)
    isPreviewShown.value = true
  }
  const stopListening = listenTo(() => CameraRecorder.addListener('previewStarted', showPreview))

  async function start(): Promise<void> {
    try {
      await inTurn(async () => {
        if (isGone) return
        const size = Math.round(innerWidth)
        await CameraRecorder.startPreview({ x: 0, y: 0, size, facing, fullscreen: true })
        if (isGone) await turnOff() // a slow camera comes on after its turn is over
      })
      if (!isGone) previewTimer = setTimeout(showPreview, previewMs)
    } catch {
      isUnavailable.value = true
    }
  }
  void start()

  /** Runs something that ends with a file, one at a time. */
  async function save(work: () => Promise<void>): Promise<void> {
    isSaving.value = true
    try {
      await work()
    } catch (error) {
      if (isGone) return
      console.error('[StoryCamera]', error)
      onFail()
    } finally {
      isSaving.value = false
    }
  }

  const takePhoto = () =>
    save(async () => {
      const photo = await takePicture(`story_${Date.now()}.jpg`)
      if (!isGone) onPhoto(photo)
    })

  async function record(): Promise<void> {
    holdTimer = undefined
    try {
      await inTurn(async () => {
        await CameraRecorder.startRecording()
        if (isGone) await turnOff()
      })
    } catch (error) {
      isHolding.value = false
      if (isGone) return
      console.error('[StoryCamera]', error)
      return onFail()
    }
    if (isGone) return
    isRecording.value = true
    seconds.value = 0
    if (!isHolding.value) return void stop() // the finger was faster than the camera
    triggerHaptic('light')
    const begin = Date.now()
    ticks = setInterval(() => {
      seconds.value = Math.floor((Date.now() - begin) / 1000)
      if (seconds.value >= longestSec) void stop()
    }, tickMs)
  }

  function stop(): Promise<void> {
    clearInterval(ticks)
    isRecording.value = isHolding.value = false
    return save(async () => {
      const { filePath } = await inTurn(() => CameraRecorder.stopRecording())
      const poster = await takePicture('poster.jpg').catch(() => null)
      const video = await readRecordedVideo(filePath)
      if (isGone) return
      const file = new File([video], `story_${Date.now()}.mp4`, { type: video.type })
      onVideo(file, poster ? URL.createObjectURL(poster) : '')
    })
  }

  function press(): void {
    if (isHolding.value || isRecording.value || isSaving.value || isUnavailable.value) return
    isHolding.value = true
    holdTimer = setTimeout(() => void record(), holdMs)
  }

  /** The finger has left the shutter: by being lifted it takes a photo, unless it was there for a video. */
  function release(isLifted: boolean): void {
    const isTap = holdTimer !== undefined
    clearTimeout(holdTimer)
    holdTimer = undefined
    isHolding.value = false
    if (isRecording.value) void stop()
    else if (isTap && isLifted) void takePhoto()
  }
  const stopNow = () => release(false)

  async function switchCamera(): Promise<void> {
    try {
      facing = (await CameraRecorder.switchCamera()).facing === 'user' ? 'user' : 'environment'
    } catch (error) {
      console.error('[StoryCamera]', error)
      onFail()
    }
  }

  whenInterrupted(stopNow)
  onScopeDispose(() => {
    isGone = true
    clearTimeout(holdTimer)
    clearTimeout(previewTimer)
    clearInterval(ticks)
    stopListening()
    void inTurn(turnOff)
  })

  return {
    isUnavailable,
    isPreviewShown,
    isHolding,
    isRecording,
    isSaving,
    seconds,
    press,
    release,
    stopNow,
    takePhoto,
    switchCamera,
  }
}
