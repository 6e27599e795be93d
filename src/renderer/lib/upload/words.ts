import { defineWords } from '@renderer/lib/i18n/define'

export const uploadWords = defineWords('desktop', {
  uploadErrorFilesGone: 'The file was moved or deleted.',
  uploadErrorOffline: 'The cloud could not be reached.',
  uploadErrorGeneric: 'The upload did not finish.',

  uploadQueueFailed: 'Upload failed',
  uploadQueueComplete: 'Upload complete',
  uploadQueuePhase:
    '{phase, select, extracting {Preparing the sound} audio {Uploading audio} video {Uploading video} screenshots {Uploading screenshots} transcription {Starting transcription} other {Waiting to upload}}',
  uploadQueueSeveral: '{label} ({count})',
})
