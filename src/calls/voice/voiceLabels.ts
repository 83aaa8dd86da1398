// What the phone's notifications say while somebody is in a voice room.
import { t } from '@/core/i18n'
import type { ScreenShareLabels } from '@/core/platform/nativeScreenShare'
import type { VoiceCallLabels } from '@/core/platform/voiceCall'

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
