import { defineWords } from '@renderer/lib/i18n/define'

export const sessionWords = defineWords('desktop', {
  meetingAppUntitled: 'Untitled Meeting',
  meetingAppNothingRecorded: 'No sound was recorded, so there is nothing to save.',
  startNotesKept: 'The notes you typed are kept for the next start.',
  meetingAppNoWordsHeard: 'No words were heard. The sound and your notes are kept on this computer, to recover.',
  meetingAppSavedSignedOut: 'You were signed out. The sound and your notes are kept on this computer, to recover.',
  meetingAppNoNotesTaken: 'No notes were taken.',
  meetingAppEnhanceFailed: 'The AI did not answer.',
  meetingAppEnhanceFailedInline: 'The AI notes could not be written. {reason}',
  meetingAppUseReEnhance: 'Choose “Write again” to try once more.',
  meetingAppRetryingTitle: 'Trying again',
  meetingAppRetryingBody: 'Your recording and your own notes are saved.',
})
