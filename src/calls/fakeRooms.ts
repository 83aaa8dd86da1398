// The room client as tests need it: rooms that wait wherever they are told to. Stands in for "livekit-client" as a whole.

type Step = 'token' | 'connect' | 'permission' | 'publish'

const held: ((how: 'go' | 'fail' | Error) => void)[] = []

export const state = {
  /** Where everybody waits until `settle` */
  slow: null as Step | null,
  tracks: [] as Track[],
  rooms: [] as Room[],
  // Whether to wait is decided when a step is reached: changing `slow` later frees nobody who is
  // already held. 'fail' refuses with an error that names the step, an Error is passed on as it
  // is.
  pass: (step: Step) =>
    new Promise<void>((go, refuse) => {
      if (state.slow !== step) go()
      else held.push((how) => (how === 'go' ? go() : refuse(how === 'fail' ? new Error(`no ${step}`) : how)))
    }),
  async settle(how: 'go' | 'fail' | Error = 'go') {
    // The list is emptied before anybody goes on, so whoever then reaches the slow step is held
    // for the next `settle`. The timeout lets the freed ones run on first.
    for (const end of held.splice(0)) end(how)
    await new Promise((resolve) => setTimeout(resolve))
  },
}

class Track {
  isMuted = false
  isLive = true
  isSent = false
  constructor() {
    state.tracks.push(this)
  }
  mute = async () => void (this.isMuted = true)
  /** As a camera does, it takes the device anew. */
  async unmute() {
    await state.pass('permission')
    this.isMuted = false
    this.isLive = true
  }
  /** It goes off before another device is asked for. */
  async restartTrack() {
    this.isLive = false
    // A refusal throws here and leaves the track dead, since only the next line revives it.
    await state.pass('permission')
    this.isLive = true
  }
  stop = () => void (this.isLive = false)
}

/** What somebody else shows or says */
export class Publication {
  isDesired = true
  isMuted = false
  trackSid = crypto.randomUUID()
  track: object | undefined = {}
  constructor(
    readonly source: string,
    readonly kind = 'video',
  ) {}
  setSubscribed = (on: boolean) => void (this.isDesired = on)
}

export class Room {
  static getLocalDevices = async () => []
  state = 'disconnected'
  canPlaybackAudio = true
  isLeft = false
  token = ''
  remoteParticipants = new Map<string, { identity: string; trackPublications: Map<string, Publication> }>()
  localParticipant = {
    identity: 'me',
    async createTracks() {
      await state.pass('permission')
      return [new Track()]
    },
    publishTrack(track: Track) {
      // Set before the wait, so it is true even where publishing then fails.
      track.isSent = true
      return state.pass('publish')
    },
  }
  private listeners = new Map<string, (...args: never[]) => void>()

  constructor() {
    state.rooms.push(this)
  }
  on(event: string, listener: () => void) {
    // An event has one listener: a second one replaces the first.
    this.listeners.set(event, listener)
    return this
  }
  tell = (event: string, ...args: unknown[]) => this.listeners.get(event)?.(...(args as never[]))
  /** Comes in, or shows something else than before. */
  async shows(identity: string, ...publications: Publication[]) {
    const trackPublications = new Map(publications.map((one) => [one.trackSid, one]))
    // Replaces all that this participant showed: a publication not passed again is gone.
    this.remoteParticipants.set(identity, { identity, trackPublications })
    this.tell('trackPublished')
    await Promise.resolve()
  }
  removeAllListeners = () => this.listeners.clear()
  async connect(_url: string, token: string) {
    this.token = token
    // On failure the listener hears 'disconnected' before the caller's promise is refused, and
    // `state` stays as it was.
    await state.pass('connect').catch((error: unknown) => {
      this.tell('disconnected')
      throw error
    })
    this.state = 'connected'
    this.tell('connected')
  }
  startAudio = async () => {}
  private microphone = 'default'
  getActiveDevice = () => this.microphone
  async switchActiveDevice(_kind: string, id: string) {
    // The newest track of all rooms restarts. If that is refused, the old device id stays.
    await state.tracks.at(-1)?.restartTrack()
    this.microphone = id
    return true
  }
  /**
   * Only marks the room as left: `state` stays, and no listener hears 'disconnected'.
   */
  disconnect = async () => void (this.isLeft = true)
}

export const setLogLevel = () => {}
