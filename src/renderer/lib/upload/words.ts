import { defineWords } from '@renderer/lib/i18n/define'

export const uploadWords = defineWords('desktop', {
  uploadErrorFilesGone: 'The file was moved or deleted.',
  uploadErrorChooseAgain: 'The upload was interrupted. Choose the file again to go on.',
  uploadErrorOffline: 'The cloud could not be reached.',
  uploadErrorGeneric: 'The upload did not finish.',
  uploadErrorNotTranscribed: 'The recording is in the cloud, but its transcription could not start.',
  uploadErrorNoWords: 'It is in the cloud, but could not be transcribed. Check that it plays and has sound.',
  uploadNotTranscribed: '{name} was not transcribed',

  activityQueued: 'Queued',
  activityUploadFailed: 'Upload failed',
  statusBadgeProcessing: 'Processing',
  uploadItemUploading: 'Waiting to upload',
  uploadItemExtracting: 'Preparing the sound',
  uploadItemAudio: 'Uploading audio',
  uploadItemAudioPercent: 'Uploading audio, {percent}%',
  uploadItemVideo: 'Uploading video',
  uploadItemVideoPercent: 'Uploading video, {percent}%',
  uploadItemScreenshots: 'Uploading screenshots',
  uploadItemStartingTranscription: 'Starting transcription',
  uploadItemComplete: 'Upload complete',
  uploadItemSeveral: '{label} ({count})',
})
