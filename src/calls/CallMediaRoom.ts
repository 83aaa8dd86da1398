// The sound and the pictures of one call at a time.
import type { Room, Track, TrackPublication } from 'livekit-client'
import { missingText } from '@/core/lateFiles'
import { OwnDevice } from './OwnDevice'

export type CallVideoTrack = Pick<Track, 'attach' | 'detach'>
export type CameraFacing = 'user' | 'environment'

export interface CallMediaRoomHandlers {
  /** Also when a lost line has been found again */
  onConnected: () => void
  /** The line is lost, and looked for. */
  onReconnecting: () => void
  /** The room was lost; nobody has asked to leave it. */
  onDisconnected: () => void
  /** It could not be joined, or the microphone not be turned on. */
  onError: (error: unknown) => void
  /** It was unplugged or forbidden, and there is no other. */
  onMicLost: () => void
  /** It could not be turned on, or was taken away while it was on. */
  onCameraLost: () => void
  onLocalVideo: (track: CallVideoTrack | null) => void
  onRemoteVideo: (identity: string, track: CallVideoTrack | null) => void
}

interface Join {
  room: Room | null
  microphone: OwnDevice
  camera: OwnDevice
  /** How to silence each person who is heard */
  sounds: Map<string, () => void>
  /** A picture that its person hides and shows again may come back without its track. */
  pictures: Map<string, CallVideoTrack>
}

const resolution = { width: 1280, height: 720, frameRate: 30 }

async function importRoomClient() {
  const client = await import('livekit-client')
  client.setLogLevel('error') // it tells much, addresses with their tokens among it
  return client
}
let roomClient: ReturnType<typeof importRoomClient> | undefined

/** The client is large: it is loaded while the phone rings. */
export async function loadRoomClient() {
  try {
    return await (roomClient ??= importRoomClient())
  } catch {
    roomClient = undefined // the network was gone; the next one to ask tries again
    throw new Error(await missingText())
  }
}

export function mediaErrorText(failure: unknown): string {
  if (failure instanceof Error) return failure.message
  return typeof failure === 'string' && failure ? failure : 'media error'
}

const isCamera = ({ kind, source }: TrackPublication) =>
  String(kind) === 'video' && String(source) !== 'screen_share'

/** Plays somebody's voice through an element that nobody sees. Answers how to end it. */
function play(track: Track): () => void {
  const element = track.attach()
  element.setAttribute('data-livekit-audio', '')
  element.hidden = true
  document.body.append(element)
  element.play().catch(() => {}) // the browser waits for a tap; the room starts it then
  return () => {
    track.detach(element)
    element.remove()
  }
}

/** Some browsers let a page sound only with a tap, unless it records. The next one starts what is to be heard. */
export function soundWithTap(room: Room): void {
  const start = () => void room.startAudio().catch(() => {})
  room.on('audioPlaybackChanged', () => {
    if (!room.canPlaybackAudio) addEventListener('click', start, { capture: true, once: true })
  })
}

export class CallMediaRoom {
  /** Joining takes a while. What is finished for another one than this counts for nothing, and nobody waits for it. */
  private join: Join | null = null
  private facing: CameraFacing = 'user'

  constructor(private readonly handlers: CallMediaRoomHandlers) {}

  get facingMode(): CameraFacing {
    return this.facing
  }

  /** Never fails: what goes wrong is told to `onError`. */
  async connect(
    url: string,
    token: string,
    { micEnabled, cameraEnabled }: { micEnabled: boolean; cameraEnabled: boolean },
  ): Promise<void> {
    if (this.join) return
    const join: Join = {
      room: null,
      microphone: new OwnDevice('audio', micEnabled),
      camera: new OwnDevice('video', cameraEnabled),
      sounds: new Map(),
      pictures: new Map(),
    }
    this.join = join
    this.facing = 'user'
    try {
      const { Room } = await loadRoomClient()
      if (this.join !== join) return
      const room = new Room({
        disconnectOnPageLeave: false, // it would also leave for a mail link
        adaptiveStream: true,
        dynacast: true,
        audioCaptureDefaults: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
        videoCaptureDefaults: { facingMode: this.facing, resolution },
        publishDefaults: { simulcast: true, videoCodec: 'h264' },
      })
      join.room = room
      this.listen(join, room)
      await room.connect(url, token)
      if (this.join !== join) return
      room.startAudio().catch(() => {})
      await Promise.all([join.microphone.joined(room), this.showCamera(join, join.camera.joined(room))])
    } catch (error) {
      this.fail(join, error)
    }
  }

  /** The devices are off when this returns; the rest may take its time. */
  async disconnect(): Promise<void> {
    const { join } = this
    if (!join) return
    this.join = null
    join.microphone.end()
    join.camera.end()
    for (const silence of join.sounds.values()) silence()
    join.room?.removeAllListeners()
    this.handlers.onLocalVideo(null)
    await join.room?.disconnect().catch(() => {})
  }

  async setMicEnabled(on: boolean): Promise<void> {
    const { join } = this
    try {
      await join?.microphone.want(on)
    } catch (error) {
      this.fail(join, error)
    }
  }

  async setCameraEnabled(on: boolean): Promise<void> {
    const { join } = this
    if (join) await this.showCamera(join, join.camera.want(on))
  }

  /** Answers where the camera looks now, or nothing when there is no picture. */
  async switchCamera(): Promise<CameraFacing | null> {
    const { join } = this
    const facingMode = this.facing === 'user' ? 'environment' : 'user'
    if (!(await join?.camera.restart({ facingMode, resolution })) || this.join !== join) return null
    return (this.facing = facingMode)
  }

  /** Without a camera the call goes on. */
  private async showCamera(join: Join, change: Promise<void>): Promise<void> {
    try {
      await change
    } catch (error) {
      if (this.join === join) console.error('[call] camera error:', error)
      this.loseCamera(join)
    }
    if (this.join === join) this.handlers.onLocalVideo(join.camera.live)
  }

  private loseCamera(join: Join): void {
    if (this.join !== join || !join.camera.isWanted) return
    join.camera.isWanted = false
    this.handlers.onLocalVideo(null)
    this.handlers.onCameraLost()
  }

  private fail(join: Join | null, error: unknown): void {
    if (this.join !== join) return
    void this.disconnect()
    this.handlers.onError(error)
  }

  private listen(join: Join, room: Room): void {
    const show = (identity: string, track: CallVideoTrack | null) =>
      this.handlers.onRemoteVideo(identity, track)
    const silence = (identity: string) => {
      join.sounds.get(identity)?.()
      join.sounds.delete(identity)
    }
    soundWithTap(room)
    room
      .on('connected', () => this.handlers.onConnected())
      .on('signalReconnecting', () => this.handlers.onReconnecting())
      .on('reconnecting', () => this.handlers.onReconnecting())
      .on('reconnected', () => this.handlers.onConnected())
      .on('disconnected', () => this.handlers.onDisconnected())
      .on('trackSubscribed', (track, publication, { identity }) => {
        if (isCamera(publication)) {
          join.pictures.set(identity, track)
          show(identity, track)
        } else if (String(track.kind) === 'audio') {
          silence(identity)
          join.sounds.set(identity, play(track))
        }
      })
      .on('trackUnsubscribed', (track, publication, { identity }) => {
        if (isCamera(publication)) {
          join.pictures.delete(identity)
          show(identity, null)
        } else if (String(track.kind) === 'audio') silence(identity)
      })
      .on('trackMuted', (publication, { identity, isLocal }) => {
        if (isLocal && String(publication.kind) === 'audio' && join.microphone.isWanted) {
          void this.setMicEnabled(false)
          this.handlers.onMicLost()
        }
        if (!isCamera(publication)) return
        if (isLocal) return this.loseCamera(join)
        if (publication.track) join.pictures.set(identity, publication.track)
        show(identity, null)
      })
      .on('trackUnmuted', (publication, { identity, isLocal }) => {
        if (isLocal || !isCamera(publication)) return
        const track = publication.track ?? join.pictures.get(identity)
        if (!track) return
        join.pictures.set(identity, track)
        show(identity, track)
      })
  }
}
