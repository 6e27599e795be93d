/*
 * Defines the desktop texts that say why on-device AI is unavailable or paused for a meeting, and
 * that let the person stay local or open the settings.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * The three bodies with {reason} need that placeholder kept in any rewording, since the cause is
 * filled in there.
 */
export const localAiWords = defineWords('desktop', {
  meetingAiUnavailable: 'On-device AI unavailable',
  meetingAiUnavailableBody: 'Reason: {reason}. This meeting was not sent to cloud AI.',
  meetingAiUnavailableDeclinedBody:
    'Reason: {reason}. This meeting was not sent to cloud AI. Staying local per your saved choice.',
  meetingAiPaused: 'On-device AI paused',
  meetingAiPausedBody: 'Reason: {reason}. It goes on when the recording ends.',
  meetingAiKeepLocal: 'Keep local',
  meetingAiSettingsTitle: 'Open Local mode settings',
  meetingAiSettingsBody: 'Choose or download a language model there. Nothing is sent to the cloud.',
  meetingAiOpenSettings: 'Open settings',
  meetingAiStayLocal: 'Stay local',
  meetingAiStayingLocal: 'Staying local',
  meetingAiStayingLocalBody: 'For meetings on this computer no cloud AI is used, also when on-device AI cannot run.',
})
