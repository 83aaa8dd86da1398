// Tries what a call needs on this device: camera, microphone, codecs, and a connection from the page to itself. It knows
// nothing of the screen, and writes everything that it finds into the state that it was given.
import { copyText } from '@/core/copyText'
import { systemInfo } from '@/core/platform/device'

export type Facing = 'user' | 'environment'
export type CheckStatus = 'ok' | 'warn' | 'fail' | 'unknown'
export type LogLevel = 'ok' | 'info' | 'warn' | 'error'

export interface ProbeCheckRow {
  label: string
  value: string
  status: CheckStatus
}

export interface ProbeDevice {
  deviceId: string
  kind: MediaDeviceKind
  label: string
}

export interface ProbeLogEntry {
  time: string
  level: LogLevel
  text: string
}

/**
 * The lists are readonly and get replaced, not changed in place, so a new reference marks each
 * change.
 */
export interface ProbeState {
  log: readonly ProbeLogEntry[]
  devices: readonly ProbeDevice[]
  system: { platform: string; osVersion: string; webViewVersion: string } | null
  codecs: readonly string[]
  /**
   * Belongs to the probe, which stops its tracks when another camera takes over or the probe is
   * stopped.
   */
  localStream: MediaStream | null
  loopbackStream: MediaStream | null
  trackSummary: string | null
  /**
   * Follows what a track reports about itself. Until one has reported, it is the starting value.
   */
  facing: Facing
  captureError: string | null
  /**
   * While this is set, the actions that open cameras or connections return without doing anything.
   */
  isBusy: boolean
}

export const newProbeState = (): ProbeState => ({
  log: [],
  devices: [],
  system: null,
  codecs: [],
  localStream: null,
  loopbackStream: null,
  trackSummary: null,
  facing: 'user',
  captureError: null,
  isBusy: false,
})

const loopbackWaitMs = 10_000

// Pages without a secure context lack these altogether.
const mediaDevices = (): Partial<MediaDevices> => navigator.mediaDevices ?? {}
/**
 * Looked up on each call and not remembered, since the tests replace navigator between calls.
 */
const canCapture = () => typeof mediaDevices().getUserMedia === 'function'
const canConnect = () => typeof RTCPeerConnection === 'function'

const hasH264 = (codecs: readonly string[]) => codecs.some((codec) => /h264/i.test(codec))
/**
 * Whatever is not 'environment' counts as the front camera.
 */
export const facingLabel = (facing: string): string => (facing === 'environment' ? 'задняя' : 'передняя')
const errorText = (error: unknown) =>
  error instanceof Error || error instanceof DOMException ? `${error.name}: ${error.message}` : String(error)

export function checkRows({ codecs, system }: ProbeState): ProbeCheckRow[] {
  const check = (label: string, isGood: boolean, [yes, no]: [string, string]): ProbeCheckRow => ({
    label,
    value: isGood ? yes : no,
    status: isGood ? 'ok' : 'fail',
  })
  // No codecs means that nothing is known yet, or nothing could be read, so the row says
  // 'unknown'. A list without H.264 is just a warning, because a call may still work with another
  // codec.
  const withH264 = hasH264(codecs)
  const rows: ProbeCheckRow[] = [
    check('Secure context', window.isSecureContext, ['да', 'нет']),
    check('navigator.mediaDevices', canCapture(), ['есть', 'нет']),
    check('RTCPeerConnection', canConnect(), ['есть', 'нет']),
    {
      label: 'Видеокодеки',
      value: codecs.length ? `${codecs.length}, H.264 ${withH264 ? 'да' : 'нет'}` : '—',
      status: !codecs.length ? 'unknown' : withH264 ? 'ok' : 'warn',
    },
  ]
  // These rows wait for the system details. They are information without a verdict, hence
  // 'unknown' even when filled in.
  if (!system) return rows
  const { platform, osVersion, webViewVersion } = system
  return [
    ...rows,
    { label: 'WebView', value: webViewVersion || '—', status: 'unknown' },
    { label: 'Платформа', value: `${platform || '—'} ${osVersion}`.trim(), status: 'unknown' },
  ]
}

/** Loudspeakers are left out: nothing is recorded with them. */
export const shownDevices = ({ devices }: ProbeState): ProbeDevice[] =>
  devices.filter(({ kind }) => kind === 'videoinput' || kind === 'audioinput')

/**
 * Builds the text from the state alone, so it works before anything was tried. Missing parts
 * become dashes, except the track line, which is left out without a summary.
 */
export function probeReport(state: ProbeState): string {
  const devices = shownDevices(state).map(({ kind, label }) => `${kind}:${label}`)
  return [
    `WebRTC Probe ${new Date().toISOString()}`,
    ...checkRows(state).map(({ label, value }) => `${label}: ${value}`),
    `Кодеки: ${state.codecs.join(', ') || '—'}`,
    `Устройства: ${devices.join(' | ') || '—'}`,
    ...(state.trackSummary ? [`Track: ${state.trackSummary}`] : []),
    '— лог —',
    ...state.log.map(({ time, level, text }) => `[${time}] ${level.toUpperCase()} ${text}`),
  ].join('\n')
}

const stopTracks = (stream: MediaStream | null) => stream?.getTracks().forEach((track) => track.stop())

/** Answers how the connection stands once that is clear, or when the time is up. */
export function waitForConnection(connection: RTCPeerConnection, mostMs: number): Promise<string> {
  // A connection that already stands would send no further event, and the wait would last until
  // the time is up.
  if (connection.connectionState === 'connected') return Promise.resolve('connected')
  return new Promise((resolve) => {
    // Shared by the timer and the event; whichever comes first removes the other. It answers with
    // the state of that moment, so running out of time may give 'connecting'.
    const settle = () => {
      clearTimeout(timer)
      connection.removeEventListener('connectionstatechange', look)
      resolve(connection.connectionState)
    }
    // Failed, disconnected and closed settle it as well, so a caller must compare the answer with
    // 'connected'.
    const look = () => !['new', 'connecting'].includes(connection.connectionState) && settle()
    const timer = setTimeout(settle, mostMs)
    connection.addEventListener('connectionstatechange', look)
  })
}

/**
 * The actions share the given state, the closed flag and the list of connections. Those that use
 * devices go through whileBusy, and within it they call captureMedia or connect directly: an inner
 * call of requestAccess or runLoopback would see isBusy and do nothing.
 */
export function createRtcProbe(state: ProbeState) {
  /** Whoever leaves may do so in the middle of anything: what is granted later is given back, and nothing more begins. */
  let isClosed = false
  // Both ends of the loopback. A list that is not empty tells switchFacing that there is one to
  // open again.
  let connections: RTCPeerConnection[] = []

  function log(level: LogLevel, text: string): void {
    const time = new Date().toTimeString().slice(0, 8)
    state.log = [...state.log, { time, level, text }]
  }

  // A plain flag and not a counter, so calls must not be nested: the inner one would clear it too
  // early. It is cleared on failure too, or the probe would stay locked.
  async function whileBusy<T>(work: () => Promise<T>): Promise<T> {
    state.isBusy = true
    try {
      return await work()
    } finally {
      state.isBusy = false
    }
  }

  // What there is

  function readCodecs(): void {
    const found: string[] = []
    try {
      // A missing RTCRtpSender, a missing getCapabilities and a null answer all end as an empty
      // list.
      const { codecs = [] } = globalThis.RTCRtpSender?.getCapabilities?.('video') ?? {}
      for (const { mimeType, sdpFmtpLine } of codecs)
        found.push(sdpFmtpLine ? `${mimeType} (${sdpFmtpLine})` : mimeType)
    } catch (error) {
      log('warn', `codecs: ${errorText(error)}`)
    }
    // Stands after the catch, so what was read before a failure is kept.
    state.codecs = found
  }

  function deviceLabel(device: MediaDeviceInfo): string {
    const label = device.label || '(метка скрыта до разрешения)'
    if (device.kind !== 'videoinput') return label
    try {
      // Some cameras tell which way they face. The value is flattened, so a bare 'user' and a list
      // both work: ['user', 'environment'] is shown as [user/environment].
      const { facingMode = [] } = (device as Partial<InputDeviceInfo>).getCapabilities?.() ?? {}
      return facingMode.length ? `${label} [${[facingMode].flat().join('/')}]` : label
    } catch {
      // A failure here costs the suffix, not the device.
      return label
    }
  }

  async function listDevices(): Promise<void> {
    try {
      // Without the API the list becomes empty, whereas a failed call leaves the former list in
      // place.
      const found = (await mediaDevices().enumerateDevices?.()) ?? []
      state.devices = found.map((device) => ({
        deviceId: device.deviceId || `${device.kind}-${Math.random()}`, // hidden until access is granted
        kind: device.kind,
        label: deviceLabel(device),
      }))
    } catch (error) {
      log('warn', `enumerateDevices: ${errorText(error)}`)
    }
  }

  // Asks for no permission. Each part catches its own failure, so one that does not answer does
  // not hold back the rest.
  async function refreshProbe(): Promise<void> {
    readCodecs()
    await listDevices()
    try {
      const { platform = '', osVersion = '', webViewVersion = '' } = await systemInfo()
      state.system = { platform, osVersion, webViewVersion }
      log('info', `device: ${platform || '?'} ${osVersion || '?'}, WebView ${webViewVersion || '—'}`)
    } catch (error) {
      log('warn', `Device.getInfo: ${errorText(error)}`)
    }
    // At most one of the two is logged, and an empty codec list gives no H.264 warning, since it
    // proves nothing.
    if (!canCapture())
      log('error', 'getUserMedia недоступен: http-dev-URL не secure context — тестируйте prod-сборку')
    else if (state.codecs.length && !hasH264(state.codecs))
      log('warn', 'H.264 не найден в кодеках WebView — видео на iOS может не собраться')
  }

  // Camera and microphone

  /** Nothing once the page is left. */
  async function ask(constraints: MediaStreamConstraints): Promise<MediaStream | null> {
    // Checked before and after the wait, because the permission prompt can outlast the page. A
    // stream granted after leave() is in nobody's hands, so it is stopped here or the camera would
    // stay on.
    if (isClosed) return null
    const stream = await navigator.mediaDevices.getUserMedia(constraints)
    if (!isClosed) return stream
    stopTracks(stream)
    return null
  }

  async function openDevices(facing: Facing): Promise<MediaStream | null> {
    // Thrown, not logged, so that captureMedia reports it like any other failure. Null is kept for
    // a page that was left.
    if (!canCapture()) throw new Error('navigator.mediaDevices.getUserMedia unavailable')
    // Ideal and not exact: a device with one camera gives that one instead of refusing, and
    // noteTracks compares the result with the wish.
    const facingMode = { ideal: facing }
    try {
      const stream = await ask({
        audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
        video: { width: { ideal: 1280 }, height: { ideal: 720 }, facingMode },
      })
      if (stream) log('ok', 'getUserMedia H.264-уровня (1280x720 + DSP)')
      return stream
    } catch (error) {
      const { name } = error as Error
      // Just these two may be cured by asking for less. A refusal by the user goes up at once,
      // without a second prompt.
      if (name !== 'OverconstrainedError' && name !== 'NotFoundError') throw error
      log('warn', `не удалось с точными constraints (${name}) — пробуем простые`)
      const stream = await ask({ audio: true, video: { facingMode } })
      if (stream) log('ok', 'getUserMedia (audio/video)')
      return stream
    }
  }

  // Records what was really granted. If the rear camera was asked for and the track reports
  // 'user', facing becomes 'user' and a warning is logged. If the track reports nothing, facing
  // stays as it was.
  function noteTracks(stream: MediaStream, asked: Facing): void {
    const settings = stream.getVideoTracks()[0]?.getSettings()
    const { width = '?', height = '?', frameRate = '?', facingMode } = settings ?? {}
    if (settings) {
      const audio = stream.getAudioTracks().length
      state.trackSummary = `video ${width}x${height}@${frameRate} · cam ${facingMode || '?'} · audio ${audio}`
    }
    if (facingMode === 'user' || facingMode === 'environment') {
      state.facing = facingMode
      if (facingMode === asked) log('ok', `камера: ${facingLabel(asked)}`)
      else
        log(
          'warn',
          `камера не переключилась: просили ${facingLabel(asked)}, получили ${facingLabel(facingMode)}`,
        )
    } else {
      const label = facingLabel(asked)
      log('warn', `WebView не сообщил facingMode (просили ${label}) — возможно, камера не переключилась`)
    }
    const kinds = stream.getTracks().map(({ kind }) => kind)
    log('ok', `треки: ${kinds.join(', ')}`)
  }

  // Clears the summary as well, so it has to run before noteTracks writes the new one.
  function stopLocalStream(): void {
    stopTracks(state.localStream)
    state.localStream = null
    state.trackSummary = null
  }

  // The one way to a camera for all actions. Failures end in captureError and the log and not in a
  // rejection, so null means failed or left.
  async function captureMedia(facing: Facing = state.facing): Promise<MediaStream | null> {
    if (isClosed) return null
    state.captureError = null
    log('info', `getUserMedia… (${facingLabel(facing)})`)
    try {
      const stream = await openDevices(facing)
      if (!stream) return null
      // The old camera runs until the new one is granted, so a refusal leaves it working. Stopping
      // must also come before the assignment, or it would end the new stream.
      stopLocalStream()
      state.localStream = stream
      noteTracks(stream, facing)
      await listDevices() // now they have names
      // The page may be left while the devices are listed. By then leave() has stopped this
      // stream, so it must not be passed on.
      return isClosed ? null : stream
    } catch (error) {
      const reasons: Record<string, string> = {
        NotAllowedError: 'Доступ отклонён. Разрешите камеру и микрофон в настройках приложения.',
        NotReadableError: 'Камера/микрофон заняты другим приложением.',
      }
      // Known names get advice in plain words, the rest is shown as name and message.
      state.captureError = reasons[(error as Error).name] ?? errorText(error)
      log('error', `capture: ${state.captureError}`)
      return null
    }
  }

  async function requestAccess(): Promise<void> {
    if (!state.isBusy) await whileBusy(() => captureMedia())
  }

  // The loopback

  function closeLoopback(): void {
    for (const connection of connections) {
      // Handlers go first, so late events of a closed pair cannot write to the log or bring back
      // loopbackStream.
      connection.onicecandidate = connection.oniceconnectionstatechange = connection.ontrack = null
      connection.close()
    }
    connections = []
    state.loopbackStream = null
  }

  function openConnection(): RTCPeerConnection {
    // No servers are needed, because both ends live in the same page.
    const connection = new RTCPeerConnection({ iceServers: [] })
    // Listed at once, so closeLoopback reaches it even if a later step fails.
    connections.push(connection)
    return connection
  }

  // Hands the candidates of one end to the other, so it is called once for each direction. A null
  // candidate marks the end of gathering and is skipped; one that is refused is a warning, as
  // others may still connect.
  function join(name: string, connection: RTCPeerConnection, other: RTCPeerConnection): void {
    connection.onicecandidate = ({ candidate }) => {
      if (candidate) other.addIceCandidate(candidate).catch((error) => log('warn', errorText(error)))
    }
    connection.oniceconnectionstatechange = () => log('info', `${name} ICE: ${connection.iceConnectionState}`)
  }

  async function connect(local: MediaStream): Promise<void> {
    const [sender, receiver] = [openConnection(), openConnection()]
    const tracks = local.getTracks()
    for (const track of tracks) sender.addTrack(track, local)
    log('info', `pc1.addTrack ×${tracks.length}`)

    // Tracks arrive one by one, and this gathers sound and picture into a single stream.
    const arrived = new MediaStream()
    receiver.ontrack = ({ track }) => {
      arrived.addTrack(track)
      state.loopbackStream = arrived
      log('ok', `ontrack: ${track.kind} ${track.label}`.trim())
    }
    // All handlers are in place before the descriptions are set, since setting them starts the
    // candidates and the track events, and early ones would be lost.
    join('pc1', sender, receiver)
    join('pc2', receiver, sender)

    // The order is that of WebRTC: each description is set as local on the end that made it and as
    // remote on the other, and the receiver can answer after it has the offer.
    const offer = await sender.createOffer()
    await sender.setLocalDescription(offer)
    await receiver.setRemoteDescription(offer)
    const answer = await receiver.createAnswer()
    await receiver.setLocalDescription(answer)
    await sender.setRemoteDescription(answer)
    log('ok', 'SDP offer/answer обменяны')

    const outcome = await waitForConnection(sender, loopbackWaitMs)
    if (outcome === 'connected') log('ok', 'loopback соединён — WebRTC-пайплайн работает')
    else log('error', `loopback не соединился: ${outcome}`)
  }

  async function runLoopback(): Promise<void> {
    if (state.isBusy) return
    // Checked before the camera, so no permission is asked for a test that cannot run.
    if (!canConnect()) return log('error', 'RTCPeerConnection недоступен')
    await whileBusy(async () => {
      log('info', 'loopback: старт')
      // A running camera is used again. Otherwise one is opened, and if that fails captureMedia
      // has already reported it.
      const stream = state.localStream ?? (await captureMedia())
      if (!stream) return
      try {
        // A second run replaces the former pair. On success the new one stays open until something
        // closes it.
        closeLoopback()
        await connect(stream)
      } catch (error) {
        log('error', `loopback: ${errorText(error)}`)
      }
    })
  }

  // Which camera

  async function switchFacing(facing: Facing): Promise<void> {
    if (state.isBusy || facing === state.facing) return
    // Read before closeLoopback empties the list.
    const wasRunning = connections.length > 0
    const stream = await whileBusy(() => {
      if (wasRunning) {
        closeLoopback()
        log('info', 'loopback сброшен — камера сменилась')
      }
      return captureMedia(facing)
    })
    // Stands outside whileBusy, because runLoopback returns at once while isBusy is set. If the
    // other camera was refused, the old one goes on but the loopback stays closed.
    if (stream && wasRunning) await runLoopback()
  }

  async function tryCamera(facing: Facing): Promise<void> {
    const settings = (await captureMedia(facing))?.getVideoTracks()[0]?.getSettings()
    // No settings means a failed capture, a page that was left, or a stream without video.
    if (!settings) return log('error', `${facingLabel(facing)}: кадр не получен`)
    const { width = '?', height = '?', frameRate = '?', facingMode, deviceId } = settings
    const id = deviceId?.slice(0, 10) || '?'
    log(
      'ok',
      `${facingLabel(facing)}: ${width}x${height}@${frameRate}, facing ${facingMode || '?'}, id ${id}`,
    )
  }

  async function testBothCameras(): Promise<void> {
    if (state.isBusy) return
    // Each capture may change facing, so the camera to return to is noted first.
    const before = state.facing
    await whileBusy(async () => {
      closeLoopback()
      log('info', 'тест камер: передняя → задняя')
      await tryCamera('user')
      await tryCamera('environment')
      log('info', 'тест камер завершён')
      // When both cameras report their side, a start from the front takes a third capture, and a
      // start from the rear ends there anyway. The loopback is not opened again.
      if (state.facing !== before) await captureMedia(before)
    })
  }

  // Leaves the probe usable: a later request opens the camera again, with the same facing.
  function stopProbe(): void {
    closeLoopback()
    stopLocalStream()
    log('info', 'остановлено, треки закрыты')
  }

  function leave(): void {
    // Never set back. From here on ask() gives nothing, and a stream still on its way is stopped
    // as it arrives.
    isClosed = true
    stopProbe()
  }

  async function copyProbeReport(): Promise<void> {
    // Taken before copying, so the line about the copying itself is not in it.
    const report = probeReport(state)
    if (await copyText(report)) return log('ok', 'отчёт скопирован в буфер')
    log('warn', 'clipboard недоступен — отчёт в консоли')
    console.info(report)
  }

  return {
    refreshProbe,
    requestAccess,
    runLoopback,
    switchFacing,
    testBothCameras,
    stopProbe,
    leave,
    copyProbeReport,
  }
}
