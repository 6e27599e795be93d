import { defineWords } from '@renderer/lib/i18n/define'

export const syncToCloudWords = defineWords('desktop', {
  txSyncToCloud: 'Sync to cloud',
  txSyncing: 'Syncing',
  txSyncingPercent: 'Syncing {percent, number}%',
  txSyncConfirmTitle: 'Sync "{name}" to Quorvel Cloud?',
  txSyncConfirmTextOnly: 'This recording was made privately. Only its transcript will sync.',
  txSyncConfirmBody:
    '{surface, select, pick-file {Its original audio and video are uploaded too} other {Its original audio is uploaded too}}, whatever your default sync level is.',

  txSyncChoiceTitle: 'What should go to the cloud?',
  txSyncChoiceBody: '{count, plural, one {The recording} other {# recordings}} will also stay on this computer.',
  txSyncChoiceText: 'Text only',
  txSyncChoiceTextHint: 'The transcript, without sound',
  txSyncChoiceAudio: 'Text and audio',
  txSyncChoiceAudioHint: 'Plays on your other devices, without the picture',
  txSyncChoiceEverything: 'Everything',
  txSyncChoiceEverythingHint: 'With the video',
  txSyncChoiceAbout: 'about {size}',
  txSyncChoiceLarge: 'This is a large upload and may take hours.',
  txSyncChoiceNoSizes: 'The sizes could not be read. You can choose all the same.',
})
