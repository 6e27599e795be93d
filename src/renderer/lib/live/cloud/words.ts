/*
 * Holds the wording for cloud recordings: a dated name, and messages for a busy recorder and an
 * empty recording.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const cloudRecordingWords = defineWords('desktop', {
  liveRecordingName: 'Recording {date}',
  liveRecorderBusy: 'A recording is still running or being saved. Try again when it has ended.',
  liveNothingRecorded: 'No sound was recorded, so there is nothing to save.',
})
