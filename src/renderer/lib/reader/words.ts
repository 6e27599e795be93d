import { defineWords } from '@renderer/lib/i18n/define'

export const recordingNameWords = defineWords('desktop', {
  txDetailUntitled: 'Untitled recording',
  txNameUntitledMeeting: 'Untitled Meeting',
  txNameVoiceMemo: 'Voice Memo {number}',
  txNameRecording: 'Recording - {date}',
})
