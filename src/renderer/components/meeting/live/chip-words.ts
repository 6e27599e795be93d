/*
 * Texts that name a meeting's microphone, with `{name}` filled in at use, and tell whether it is
 * transcribed on this computer or in the cloud.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const meetingChipWords = defineWords('desktop', {
  meetingMicChip: 'Mic: {name}',
  meetingMicChipHint: 'This microphone is being recorded.',
  txChatModelLocal: 'This computer',
  meetingEngineLocalTooltip: 'This meeting is transcribed on this computer.',
  meetingControlsEngineCloud: 'Cloud',
  meetingEngineCloudTooltip: 'This meeting’s sound is sent to the cloud and transcribed there.',
})
