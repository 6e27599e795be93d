import { defineWords } from '@shared/messages/define'

/** E-mails are kept in English, and shown in the language of whoever reads them. */
export const mailWords = defineWords('mail', {
  confirmSubject: 'Confirm your e-mail',
  confirmText: 'One step is left before you can sign in to Quorvel. The link works for a day.',
  confirmLink: 'Confirm e-mail',
  resetSubject: 'Choose a new password',
  resetText: 'The link works once, for an hour. If you did not ask for it, do nothing: your password stays as it is.',
  unknownSubject: 'No account has this address',
  unknownText: 'Somebody asked for a new password for it. Check the spelling in Quorvel, or create an account.',
  createAccount: 'Create an account',
  invitedSubject: '{name} shared a recording with you',
  invitedText: '“{title}” is among your recordings in Quorvel.',
  invitedNewText: '“{title}” is among your recordings in Quorvel, once you have an account with this address.',
  lookAtMailbox: 'Look at your mailbox',
  readySubject: '“{title}” is ready',
  readyText: 'You can read it now, and have its summary written.',
  openApp: 'Open Quorvel',
})
