import { defineWords } from '@renderer/lib/i18n/define'

export const saveWords = defineWords('desktop', {
  meetingStoredNotTranscribedTitle: 'Saved without a transcript',
  meetingStoredNotTranscribedBody: 'The sound is stored in the cloud. You can have it transcribed from your files.',
  meetingStoredTranscribeAction: 'Open files',
  meetingDialogEnhanceFailedTitle: 'The AI notes could not be written',
  meetingDialogEnhanceFailedSaved: 'Your recording and your own notes are saved.',
  meetingAppEnhancedSaveFailedTitle: 'The AI notes could not be saved',
  meetingAppEnhancedSaveFailedBody:
    'Your recording and your own notes are saved. Quorvel tries again at its next start.',
  meetingAppSaveFailedTitle: 'The meeting could not be saved',
  meetingAppSaveFailedBody: 'Its sound and your notes are kept on this computer, so you can try again.',
  meetingAppSaveFailedDiskFull:
    'The disk is full. Free some space and try again. Keep Quorvel open until then, or part of it is lost.',
  meetingSaveCollectionsFailedTitle: 'Not added to every collection',
  meetingSaveCollectionsFailedBody: 'The meeting is saved. Go to All recordings to add it to the missing collections.',
  meetingSaveCollectionsFailedNames: 'The meeting is saved. Go to All recordings to add it to {names}.',
  meetingSaveNothingToEnhance: 'There are no words to write notes from.',
  meetingSaveCloudAiOff: 'Cloud AI is off for this meeting.',
  meetingSaveConsentReason: 'To write the notes of this meeting, its transcript and your notes go to cloud AI.',
  meetingSaveNoModel: 'No language model is installed. Download one in Settings, Local Mode.',
  meetingSaveOnDeviceFailed: 'The AI on this computer could not write the notes: {reason}.',
})
