// Where the sound of calls comes out: the phone's loudspeaker, the earpiece, a headset. The native side is the app's own
// plugin. A browser leaves that to its system.
import { Capacitor, registerPlugin } from '@capacitor/core'

export type AudioRouteName = 'speaker' | 'earpiece' | 'bluetooth' | 'headset'

export interface AudioOutputDevice {
  id: string
  name: string
  route: AudioRouteName
}

/** The route in force after what was asked */
type Routed = Promise<{ route: AudioRouteName }>

interface AudioRoutePlugin {
  /** Sound as in a phone call, for as long as somebody talks */
  setMode(options: { voice: boolean }): Routed
  /** The loudspeaker, or back from it */
  setSpeaker(options: { on: boolean }): Routed
  getRoute(): Routed
  getDevices(): Promise<{ devices: AudioOutputDevice[] }>
  selectDevice(options: { id: string }): Routed
}

const answer = async () => ({ route: 'speaker' as const })

export const AudioRoute: AudioRoutePlugin = Capacitor.isPluginAvailable('AudioRoute')
  ? registerPlugin<AudioRoutePlugin>('AudioRoute')
  : {
      setMode: answer,
      setSpeaker: answer,
      getRoute: answer,
      getDevices: async () => ({ devices: [{ id: 'speaker', name: 'Speaker', route: 'speaker' }] }),
      selectDevice: answer,
    }
