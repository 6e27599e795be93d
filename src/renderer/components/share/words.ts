/*
 * Holds the English texts of the sharing dialog under the keys by which components ask for them,
 * together with the words for sharing requests. `useAddresses`, for one, picks its two refusals
 * from here by key. Names in braces are filled in by the caller, so a text and the call that uses
 * it must agree on them.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { sharingRequestWords } from '@renderer/lib/sharing/words'

/**
 * The shared request words are spread first, so a key repeated below would replace the shared
 * text. Counted texts use ICU plurals, where `one` and `other` choose the wording and `#` prints
 * the number. With `shared` 1 and `invited` 2, `shareModalSharedAndInvited` reads "Shared with one
 * person, and 2 invited". Renaming a placeholder such as `{email}` or `{count}` means changing
 * each call that passes it.
 */
export const shareWords = defineWords('desktop', {
  ...sharingRequestWords.messages,

  shareOpen: 'Share',
  shareModalTitle: 'Share this recording',
  shareModalTitleOf: 'Share "{title}"',
  shareModalEmails: 'E-mail addresses',
  shareModalEmailsPlaceholder: 'name@example.com',
  shareModalInvite: 'Invite',
  shareModalRemoveAddress: 'Remove {email}',
  shareModalSuggestions: 'Suggested people',
  shareModalInvalidEmail: 'This is not an e-mail address',
  shareModalInvalidEmails: 'These addresses were refused: {emails}',
  shareModalEnterAtLeastOneEmail: 'Enter at least one e-mail address',
  shareModalNotes: 'People you invite can also read your notes.',
  sharePeopleInMeeting: 'In this meeting',
  shareAddMeetingPerson: 'Add {name} ({email})',

  shareModalSharedWithUsers: 'Shared with {count, plural, one {one person} other {# people}}',
  shareModalSharedAndInvited:
    'Shared with {shared, plural, one {one person} other {# people}}, and {invited, plural, one {one} other {#}} invited',
  shareModalInvitesSent: '{count, plural, one {One invitation} other {# invitations}} sent',
  shareModalAlreadyInvited: '{count, plural, one {One person was} other {# people were}} invited before',
  shareModalNotSent: 'Not sent: {emails}',

  shareModalPeople: 'People with access',
  shareModalNobody: 'Only you, so far.',
  shareModalAccepted: 'Can read',
  shareModalInvited: 'Invited',
  shareModalRevoke: 'Take away the access of {email}',
  shareModalRevoked: '{email} can no longer open this recording',

  shareModalLink: 'Link',
  shareModalLinkOff: 'Nobody can open this recording by a link.',
  shareModalLinkRestricted: 'Only invited people can open it.',
  shareModalLinkAnyone: 'Anybody who has the link can read the transcript, without an account.',
  shareModalAccess: 'Who can open the link',
  shareModalRestricted: 'Invited people',
  shareModalAnyone: 'Anyone',
  shareModalLinkEnabled: 'The link works',
  shareModalLinkEnabledDescription: 'Copy it and send it to whom you like.',
  shareModalLinkDisabled: 'The link is switched off',
  shareModalLinkDisabledDescription: 'Whoever has it cannot open the recording any more.',
  shareModalCopyLink: 'Copy link',
  shareModalCopied: 'Copied',
  shareModalLinkCopied: 'Link copied',
  shareModalCopyFailed: 'The link was not copied',
  shareModalRetry: 'Try again',
})
