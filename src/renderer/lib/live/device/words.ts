/*
 * Holds the texts that recording on this computer shows to the user, looked up by key through
 * getT, as stopLocalLive does for its toasts and the default title.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * A renamed key must change at its callers too, and {date} must match the parameter that
 * defaultTitle passes.
 */
export const deviceRecordingWords = defineWords('desktop', {
  recordLocalBusySaving: 'Your last recording is still being saved. Try again in a moment.',
  recordLocalBusyRecording: 'Another recording is running on this computer. Stop it first.',

  recordLocalDefaultTitle: 'Recording, {date}',
  recordLocalNotSaved: 'The recording is not in your library',
  recordLocalEmpty: 'It ended before any sound was recorded.',
  recordLocalNoWords: 'No words were heard. The sound is kept on this computer, and you can recover it.',
  recordLocalSignedOut: 'You are signed out. The sound is kept on this computer: sign in to recover it.',
  recordLocalSaveFailed: 'It could not be saved. Check that the disk has room, then try again.',
  recordLocalStopFailed: 'It did not end cleanly. The sound is kept on this computer, and you can recover it.',
  recordLocalSaveAgain: 'Try again',
})
