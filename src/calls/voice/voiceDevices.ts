// The microphones and the ways out of the sound that can be chosen in a voice room.
import type { Room } from 'livekit-client'
import { ref, shallowRef } from 'vue'
import { AudioRoute, type AudioOutputDevice, type AudioRouteName } from '@/core/platform/audioRoute'
import { loadRoomClient } from '../CallMediaRoom'

export interface AudioInputDevice {
  id: string
  name: string
}

/** Phones list these among the microphones, though they only say where the sound comes out. */
const noMicrophones = ['speakerphone', 'headset earpiece']

const isMicrophone = ({ label }: MediaDeviceInfo) =>
  !noMicrophones.includes(label.trim().toLowerCase().replace(/\s+/g, ' '))

/** The one that is selected stays so while it is there. */
const chooseId = (devices: readonly { id: string }[], id: string) =>
  devices.some((device) => device.id === id) ? id : (devices[0]?.id ?? '')

export function createVoiceDevices(room: () => Room | null, fail: (text: string) => void) {
  const audioRoute = ref<AudioRouteName>('speaker')
  const audioOutputDevices = shallowRef<AudioOutputDevice[]>([])
  const selectedAudioOutputId = ref('')
  const audioInputDevices = shallowRef<AudioInputDevice[]>([])
  const selectedAudioInputId = ref('')

  async function refreshOutputs(): Promise<void> {
    try {
      const { devices } = await AudioRoute.getDevices()
      audioRoute.value = (await AudioRoute.getRoute()).route
      audioOutputDevices.value = devices
      const current = devices.find(({ route }) => route === audioRoute.value)
      if (!devices.some(({ id }) => id === selectedAudioOutputId.value))
        selectedAudioOutputId.value = current?.id ?? devices[0]?.id ?? ''
    } catch {
      audioOutputDevices.value = []
    }
  }

  async function refreshInputs(mayAsk: boolean): Promise<void> {
    try {
      const { Room } = await loadRoomClient()
      const found = (await Room.getLocalDevices('audioinput', mayAsk)).filter(isMicrophone)
      const devices = found.map(({ deviceId, label }, index) => ({
        id: deviceId,
        name: label || `Microphone ${index + 1}`,
      }))
      audioInputDevices.value = devices
      const active = room()?.getActiveDevice('audioinput') ?? selectedAudioInputId.value
      selectedAudioInputId.value = chooseId(devices, active)
    } catch {
      audioInputDevices.value = []
    }
  }

  return {
    audioRoute,
    audioOutputDevices,
    selectedAudioOutputId,
    audioInputDevices,
    selectedAudioInputId,

    /** Microphones have names only for those who may record. Whoever came to listen is asked when they want to choose one. */
    refreshAudioDevices: async (mayAsk = false): Promise<void> =>
      void (await Promise.all([refreshOutputs(), refreshInputs(mayAsk)])),
    async selectAudioOutput(id: string): Promise<void> {
      if (!id) return
      try {
        audioRoute.value = (await AudioRoute.selectDevice({ id })).route
        selectedAudioOutputId.value = id
      } catch {
        fail('Не удалось переключить устройство воспроизведения')
      }
    },
    async selectAudioInput(id: string): Promise<void> {
      const here = room()
      if (!id || !here) return
      const use = (device: string) => here.switchActiveDevice('audioinput', device).catch(() => false)
      if (await use(id)) return void (selectedAudioInputId.value = id)
      if (room() !== here) return
      // The one before was turned off to make way for it.
      await use(here.getActiveDevice('audioinput') ?? selectedAudioInputId.value)
      await refreshInputs(false)
      fail('Не удалось переключить микрофон')
    },
    async toggleSpeaker(): Promise<void> {
      const on = audioRoute.value !== 'speaker'
      await AudioRoute.setSpeaker({ on }).then(
        ({ route }) => (audioRoute.value = route),
        () => {},
      )
    },
    /** Whether the phone's sound is that of a call. */
    async setVoiceMode(voice: boolean): Promise<void> {
      await AudioRoute.setMode({ voice }).then(
        ({ route }) => (audioRoute.value = route),
        () => {},
      )
    },
  }
}
