import { defineWords } from '@renderer/lib/i18n/define'

export const interruptionWords = defineWords('desktop', {
  meetingRecoveryInterruptedBodyScreen:
    'Your screen recording stopped when the window reloaded. Its video and audio are kept: open it from Recent Sessions.',
  meetingRecoveryInterruptedBodyTitled:
    '"{title}" stopped when the window reloaded. Its audio is saved on this computer.',
  meetingRecoveryInterruptedBodyMeeting:
    'Your meeting stopped when the window reloaded. Its audio is saved on this computer.',
  meetingRecoveryInterruptedBodyLive:
    'Your live recording stopped when the window reloaded. Its audio is saved on this computer.',
})

export const earlyNotesWords = defineWords('desktop', {
  notesPlaceholder: 'Write what matters to you',
})
