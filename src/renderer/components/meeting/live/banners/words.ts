/*
 * Holds the English texts of the capture banners and strips, which fetch them by key through
 * `useT`. Some keys are chosen from a reason by tables beside the banners, so a key renamed here
 * must be renamed there too.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Names in braces are filled in by the caller. An `attempt` of 3 reads "Reconnecting... (attempt
 * 3)", while `reason` receives a whole translated sentence with its full stop, which is why the
 * text after it begins a new one.
 */
export const captureWords = defineWords('desktop', {
  captureStoppedTitle: 'No sound is being recorded',
  captureStoppedRecorderError: 'What was recorded so far is safe. The recorder ran into an error.',
  captureStoppedContextSuspended:
    'What was recorded so far is safe. The system paused the sound, perhaps when the screen turned off.',
  captureStoppedUnknown: 'What was recorded so far is safe. The sound stopped arriving.',
  captureStoppedRecoveryFailed: '{reason} It could not be recovered: stop, and start a new recording.',
  captureStoppedRecover: 'Recover',
  captureStoppedRecovering: 'Recovering…',

  degradedSourceMic: 'The microphone is gone. The computer’s sound is still being recorded.',
  degradedSourceOnlyMic: 'The microphone is gone. Nothing is heard until you connect one.',
  degradedSourceSystem: 'The computer’s sound is gone. Your microphone is still being recorded.',
  degradedSourceUnknown: 'One source of sound is gone. The other is still being recorded.',
  localBackupStalled:
    'The safety copy on this computer has stopped updating. The recording carries on. Check that the disk has room.',

  reconnectingTitle: 'Reconnecting...',
  reconnectingTitleAttempt: 'Reconnecting... (attempt {attempt})',
  reconnectingBody: 'The sound is still being recorded on this computer.',

  macSystemAudioTitle: 'The computer’s sound is not being recorded',
  macSystemAudioBody:
    'Your microphone is. Allow Quorvel under Privacy & Security, Screen & System Audio Recording, then start a new recording.',
})
