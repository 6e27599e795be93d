import { defineWords } from '@renderer/lib/i18n/define'

export const cloudRecordingWords = defineWords('desktop', {
  liveRecordingName: 'Recording {date}',
  liveCaptureStoppedTitle: 'Audio capture stopped',
  liveCaptureStoppedBody: 'Your recording may not be getting sound. Open Quorvel to check it.',
  liveCaptureAutoStopped: 'Audio capture stopped, so the recording was ended. The sound up to that moment is kept.',
  liveRecorderBusy: 'A recording is still running or being saved. Try again when it has ended.',
  liveNothingRecorded: 'No sound was recorded, so there is nothing to save.',
})
