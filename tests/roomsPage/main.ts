// A page with nothing but the room client, and ways to look at and listen to what it receives.
import { Room, Track, type RemoteTrack } from 'livekit-client'

const room = new Room({ dynacast: true, publishDefaults: { simulcast: true, videoCodec: 'h264' } })
const context = new AudioContext()
const videos = new Map<RemoteTrack, HTMLVideoElement>()
const ears = new Map<RemoteTrack, AnalyserNode>()

function trackOf(identity: string, source: string): RemoteTrack | undefined {
  const found = room.remoteParticipants.get(identity)?.getTrackPublication(source as Track.Source)
  return found?.isMuted ? undefined : (found?.track as RemoteTrack | undefined)
}

const page = {
  room,
  people: () => [...room.remoteParticipants.keys()],

  async enters(url: string, token: string) {
    await room.connect(url, token)
    await room.localParticipant.enableCameraAndMicrophone()
  },

  /** Shows changing colours in the place of a screen. */
  async sharesScreen() {
    const canvas = document.createElement('canvas')
    const brush = canvas.getContext('2d')!
    let hue = 0
    setInterval(() => {
      brush.fillStyle = `hsl(${(hue += 20)} 80% 50%)`
      brush.fillRect(0, 0, canvas.width, canvas.height)
    }, 60)
    const [track] = canvas.captureStream(15).getVideoTracks()
    await room.localParticipant.publishTrack(track!, { source: Track.Source.ScreenShare, simulcast: false })
  },

  /** The picture in numbers; empty as long as there is none. */
  look(identity: string, source: string): string {
    const track = trackOf(identity, source)
    if (!track) return ''
    const video = videos.get(track) ?? (track.attach() as HTMLVideoElement)
    videos.set(track, video)
    if (!video.videoWidth) return ''
    const brush = new OffscreenCanvas(64, 36).getContext('2d')!
    brush.drawImage(video, 0, 0, 64, 36)
    return brush.getImageData(0, 0, 64, 36).data.join()
  },

  /** How loud somebody is at this moment, from 0 to 1. Muted, the track still plays what arrives on it. */
  listen(identity: string): number {
    const track = room.remoteParticipants.get(identity)?.getTrackPublication(Track.Source.Microphone)?.track
    if (!track) return 0
    const ear = ears.get(track as RemoteTrack) ?? context.createAnalyser()
    if (!ears.has(track as RemoteTrack)) {
      ears.set(track as RemoteTrack, ear)
      track.attach() // a stream that nobody plays is not decoded
      context.createMediaStreamSource(new MediaStream([track.mediaStreamTrack])).connect(ear)
    }
    const wave = new Float32Array(ear.fftSize)
    ear.getFloatTimeDomainData(wave)
    return Math.max(...wave.map(Math.abs))
  },
}

declare global {
  var rooms: typeof page
}
globalThis.rooms = page
