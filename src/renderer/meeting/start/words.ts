/*
 * Defines the texts shown when a recording is blocked, fails to start or breaks off.
 * `showUnexpectedEnd` reads its texts from here through `getT`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * A name in braces must match the key that the caller passes to `t`. `showUnexpectedEnd` passes a
 * whole sentence as `reason`, so the body can read "The transcription has failed. What was
 * recorded until then is kept."
 */
export const startWords = defineWords('desktop', {
  startBlocked: 'Another recording is running.',
  startBlockedHere: 'Stop it first, then start again.',
  startBlockedElsewhere: 'It runs in another window. Stop it there, then start again.',
  startFailed: 'The recording could not start, so nothing was recorded.',
  startFailedLocal: 'This computer could not start transcribing, so nothing was recorded.',
  startedOnCloud: 'Recording on Cloud',
  recordingBrokeOff: 'The recording has ended by itself',
  recordingBrokeOffEngine: 'The transcription has failed.',
  recordingBrokeOffBody: '{reason} What was recorded until then is kept.',
  liveNotLiveYetTitle: 'The cloud can’t transcribe {language} live yet.',
  liveNotLiveYetBody: 'Record it now and have it transcribed afterwards, or choose another language.',
  calendarAutoRecordNotReady: 'The meeting is not being recorded',
  calendarAutoRecordNotReadyBody:
    'It would be transcribed on this computer, which is not set up for that yet. You can still start it yourself.',
  calendarAutoRecordOpenLocal: 'Set up',
  liveRecordAndUpload: 'Record and upload',
})
