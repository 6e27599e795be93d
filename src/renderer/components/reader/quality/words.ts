import { defineWords } from '@renderer/lib/i18n/define'

export const qualityWords = defineWords('desktop', {
  txQualityLanguage: 'Transcribed as {language}. If something else was spoken, have it transcribed again:',
  txQualityPick: 'Spoken language',
  txQualityAgain: 'Transcribe again',
  txQualityAudioUnavailable: 'The sound of this recording is no longer available.',
  txQualityAlreadyUsed: 'This recording was already transcribed again.',
  txQualityRetranscribeStartFailed: 'The new transcription could not be started.',
})
