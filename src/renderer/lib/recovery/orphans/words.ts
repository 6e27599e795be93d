/*
 * Gives the on-device recovery of an orphaned WAV its failure sentences, which `on-device.ts`
 * reads through `getT`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * `{reason}` is filled from `describeJobRefusal`, so the caller and this text must use the same
 * placeholder name.
 */
export const orphanWords = defineWords('desktop', {
  orphanRefused: 'The recording could not be transcribed on this computer. {reason}',
  orphanNoModel: 'No speech model is ready on this computer. Set up Local Mode, then try again.',
  orphanUnreadable: 'The file of this recording could not be read.',
  orphanStillRecording: 'This recording is still running in another window.',
  orphanNotChecked: 'It could not be checked whether your library has all of this recording. Try again.',
  orphanSoundNotCopied: 'The words are in your library, but the sound did not fit. Free some space, then try again.',
})
