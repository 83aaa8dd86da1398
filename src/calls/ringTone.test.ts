/*
 * Plays ring tones against a fake audio context and counts what could be heard: started sources in
 * contexts that run. `needsTap` and `isTapped` decide whether a context may change its state. Each
 * `startAnew` loads the module afresh, with a shared context and a click listener of its own.
 */
import { expect, it, vi } from 'vitest'

let needsTap = true
let isTapped = false
let contexts: FakeContext[]

/** A browser that wants a tap goes by what was done with this very context during one. */
class FakeContext {
  state = 'suspended'
  sounding = new Set<object>()
  sampleRate = 100
  destination = {}
  private isAllowed = false

  constructor() {
    contexts.push(this)
    this.turn('running')
  }
  private turn(state: string) {
    // Once allowed, a context stays so after the tap. Until then `resume` succeeds but leaves it
    // suspended.
    this.isAllowed ||= isTapped || !needsTap
    if (this.isAllowed) this.state = state
  }
  resume = async () => this.turn('running')
  suspend = async () => this.turn('suspended')
  close = async () => this.turn('closed')
  createBuffer = (_channels: number, length: number) => ({ getChannelData: () => new Float32Array(length) })
  createBufferSource() {
    const source = {
      connect() {},
      start: () => this.sounding.add(source),
      stop: () => this.sounding.delete(source),
    }
    return source
  }
}

const awake = () => contexts.filter(({ state }) => state === 'running')
const heard = () => awake().flatMap(({ sounding }) => [...sounding]).length
function tap() {
  isTapped = true
  // `click()` calls the listeners before it returns, so they run while `isTapped` is true.
  document.body.click()
  isTapped = false
}

/** As after a reload */
async function startAnew() {
  contexts = []
  vi.stubGlobal('AudioContext', FakeContext)
  // Must precede the import: the module reads the vendor while it loads, to decide whether to
  // listen for a click.
  vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Apple Computer, Inc.')
  vi.resetModules()
  return (await import('./ringTone')).playRingTone
}

it('rings long after the last tap, call after call, and keeps no sound device busy in between', async () => {
  const playRingTone = await startAnew()
  tap()
  for (const tone of ['incoming', 'dialing', 'incoming'] as const) {
    expect(awake()).toEqual([])
    const stop = playRingTone(tone)
    expect(heard()).toBe(1)
    stop()
    expect(heard()).toBe(0)
  }
})

it('is heard while it rings from the first tap on, or at once where none is needed', async () => {
  for (needsTap of [true, false]) {
    const playRingTone = await startAnew()
    const stop = playRingTone('incoming')
    // Where a tap is needed, the source has started in a suspended context; the tap below resumes
    // it.
    expect(heard()).toBe(needsTap ? 0 : 1)
    tap()
    expect(heard()).toBe(1)
    stop()
    expect(awake()).toEqual([])
  }
})
