// The microphone or the camera of one call. It follows the last wish, however often that changes while it is being turned
// on, and is never left on for a call that is over.
import type { LocalTrack, Room, VideoCaptureOptions } from 'livekit-client'

/** Nobody may listen or look, says the user or the device. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof Error && error.name === 'NotAllowedError'

export class OwnDevice {
  /** From joining to leaving */
  private room: Room | null = null
  private track: LocalTrack | null = null
  private isSettling = false

  constructor(
    private readonly kind: 'audio' | 'video',
    public isWanted: boolean,
  ) {}

  /** What the others see or hear of it */
  get live(): LocalTrack | null {
    return this.track?.isMuted ? null : this.track
  }

  joined(room: Room): Promise<void> {
    this.room = room
    return this.settle()
  }

  want(isWanted: boolean): Promise<void> {
    this.isWanted = isWanted
    if (!isWanted) void this.track?.mute() // at once, though it may still be on its way into the room
    return this.settle()
  }

  /** Answers whether it was on. Fails when there is none like that; the one before is on again then. */
  async restart(options: VideoCaptureOptions): Promise<boolean> {
    const { live } = this
    try {
      await live?.restartTrack(options)
    } catch (error) {
      // It was turned off to make way for the other one.
      if (this.room) await this.live?.restartTrack()
      throw error
    } finally {
      // Turned off meanwhile, it has come on all the same.
      if (!this.room || !this.isWanted) live?.stop()
    }
    return live !== null
  }

  end(): void {
    this.room = null
    this.track?.stop()
  }

  private async settle(): Promise<void> {
    if (this.isSettling) return // whoever is at it sees the new wish
    this.isSettling = true
    try {
      while (this.room && this.isWanted !== (this.live !== null)) {
        if (!this.track) await this.publish(this.room)
        else if (this.isWanted) await this.track.unmute()
        else await this.track.mute()
        this.stopIfOver(this.track)
      }
    } finally {
      this.isSettling = false
    }
  }

  private async publish(room: Room): Promise<void> {
    const [track] = await room.localParticipant.createTracks({ [this.kind]: true })
    if (!track) throw new Error(`no ${this.kind} device`)
    if (!this.room || !this.isWanted) return track.stop()
    this.track = track
    const send = () => room.localParticipant.publishTrack(track)
    try {
      await send().catch((error: unknown) => {
        // A line that is lost at this moment takes the track with it. The next attempt waits for the new line.
        if (String(room.state) !== 'reconnecting') throw error
        return send()
      })
    } catch (error) {
      track.stop()
      this.track = null
      throw error
    }
  }

  /** A device that was being turned on when the call ended comes on all the same. */
  private stopIfOver(track: LocalTrack | null): void {
    if (!this.room) track?.stop()
  }
}
