import { defineWords } from '@renderer/lib/i18n/define'

export const meetingNotesWords = defineWords('desktop', {
  comingNotes: 'Meeting notes',
  comingNotesTitle: 'Write while you listen',
  comingNotesBody: 'Your notes will stand here beside the words of a running meeting.',
})
