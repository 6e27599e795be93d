import { defineWords } from '@renderer/lib/i18n/define'

export const emailWords = defineWords('account', {
  emailTitle: 'E-mails',
  emailNote: 'What Quorvel writes to {email}.',
  emailUnavailable: 'These choices could not be read. You may be offline.',
  emailEnabled: 'Enable Email Notifications',
  emailReady: 'When a recording is ready',
  emailReadyName:
    '{content, select, auto {Automatic} full {Summary and action items} summary_only {Summary} action_items_only {Action items} link {Only a link} other {No e-mail}}',
  emailReadyAutoNote: 'Quorvel picks what fits the recording.',
  emailReadyPrivacyNote: 'What the e-mail says can be read by whoever reads your mailbox.',
  emailGeneral: 'News and tips',
  accountNotificationsUpdated: 'Saved',

  emailTranscriptionComplete: 'When a recording is ready',
  emailIncludeSummary: 'With the summary',
  emailActionItems: 'With action items',
  emailActionItemsName: '{which, select, all {All} mine {Mine} other {None}}',
  emailIncludeFixLinks: 'With links to correct the text',
})
