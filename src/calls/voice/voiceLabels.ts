// The words of voice rooms that are not written on a screen as they stand.
import { t } from '@/core/i18n'
import type { AudioOutputDevice } from '@/core/platform/audioRoute'
import type { ScreenShareLabels } from '@/core/platform/nativeScreenShare'
import type { VoiceCallLabels } from '@/core/platform/voiceCall'
import { characters } from '@/core/ui/avatar'

export const voiceNotificationLabels = (): VoiceCallLabels => ({
  channelTitle: t('messenger.communities.voiceNotificationChannelTitle'),
  channelDescription: t('messenger.communities.voiceNotificationChannelDescription'),
  mute: t('messenger.communities.voiceNotificationMute'),
  unmute: t('messenger.communities.voiceNotificationUnmute'),
  deafen: t('messenger.communities.voiceNotificationDeafen'),
  undeafen: t('messenger.communities.voiceNotificationUndeafen'),
  hangup: t('messenger.communities.voiceNotificationHangup'),
  micMuted: t('messenger.communities.voiceNotificationMicMuted'),
  micActive: t('messenger.communities.voiceNotificationMicActive'),
  soundMuted: t('messenger.communities.voiceNotificationSoundMuted'),
  soundActive: t('messenger.communities.voiceNotificationSoundActive'),
})

export const screenShareLabels = (): ScreenShareLabels => ({
  title: t('messenger.communities.voiceScreenShareNotificationTitle'),
  text: t('messenger.communities.voiceScreenShareNotificationText'),
  channelTitle: t('messenger.communities.voiceScreenShareNotificationTitle'),
  channelDescription: t('messenger.communities.voiceScreenShareNotificationDescription'),
})

/** How it stands with the room that the user is in */
export const lineLabel = (isLost: boolean): string =>
  t(isLost ? 'calls.overlay.connecting' : 'messenger.communities.voiceConnected')

const outputs = {
  speaker: 'messenger.communities.voiceOutputSpeaker',
  earpiece: 'messenger.communities.voiceOutputReceiver',
  bluetooth: 'messenger.communities.voiceOutputBluetooth',
  headset: 'messenger.communities.voiceOutputHeadset',
} as const

/** Headsets have names of their own. */
export function audioOutputLabel({ route, name }: Pick<AudioOutputDevice, 'route' | 'name'>): string {
  const text = t(outputs[route])
  const own = name.trim()
  const isNamed = route === 'bluetooth' || route === 'headset'
  return isNamed && own && own.toLowerCase() !== text.toLowerCase() ? `${text} · ${own}` : text
}

/** One that only the system has named is called so in the user's language. */
export function inputDeviceLabel(name: string, position: number, count: number): string {
  if (!/^microphone\s*\d*$/i.test(name.trim())) return name
  return count === 1
    ? t('messenger.communities.voiceInputBuiltIn')
    : t('messenger.communities.voiceInputGeneric', { number: position + 1 })
}

/** What stands for a channel where there is no room for its name: its emoji, else its first letter. */
export function channelGlyph(channelName: string): string {
  const name = channelName.trim()
  const emoji = name.match(/\p{Extended_Pictographic}\ufe0f?(?:\u200d\p{Extended_Pictographic}\ufe0f?)*/u)
  return emoji?.[0] ?? characters(name)[0]?.toLocaleUpperCase() ?? '♪'
}
