import { defineWords } from '@renderer/lib/i18n/define'
import { interruptionWords } from '@renderer/meeting/state/words'

export const meetingNotesWords = defineWords('desktop', {
  ...interruptionWords.messages,
  meetingNotesTitle: 'Meeting notes',
  meetingNotesEmptyTitle: 'No meeting is running here',
  meetingNotesEmptyBody: 'Your notes stand here beside the words of a running meeting.',
  meetingNotesRecord: 'Record a meeting',
})
