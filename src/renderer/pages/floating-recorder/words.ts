import { defineWords } from '@renderer/lib/i18n/define'

export const floatingRecorderWords = defineWords('desktop', {
  floatingRecorderStop: 'Stop',
  floatingRecorderMark: 'Mark',
  floatingRecorderMarkHint: 'Mark this moment in the notes',
  floatingRecorderScreenshot: 'Screenshot',
  floatingRecorderAsk: 'Ask',
  floatingRecorderAskHint: 'Ask about this meeting',
  floatingRecorderOpen: 'Open the window',
  floatingRecorderDismiss: 'Hide until the window has been open again',
  floatingRecorderMicOff: 'The microphone is off',
})
