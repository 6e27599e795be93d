import { defineWords } from '@renderer/lib/i18n/define'

export const libraryWords = defineWords('desktop', {
  transcriptsHookLocalRecordingName: 'Local recording {date}',
  transcriptsHookLocalRecordingRecovering: 'Local recording, being recovered',

  libraryUntitled: 'Untitled recording',
})
