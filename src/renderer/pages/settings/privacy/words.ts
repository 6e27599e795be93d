/*
 * Holds the texts for the privacy choices on the desktop: sharing text with cloud AI, the cloud
 * language model, making local recordings private, and error reports. Three messages are taken
 * over from the consent dialog and the reader summary, the rest are written here, and all go into
 * one defineWords call. Some are ICU messages, so whoever shows them must pass the argument named
 * in the braces, status or count.
 */
import { consentDialogWords } from '@renderer/components/consent/words'
import { summaryWords } from '@renderer/components/reader/summary/words'
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Taking these strings over instead of copying them keeps the wording the same in both places.
 * They are picked by name when the module loads, so a key renamed there has to be renamed here
 * too.
 */
const { aiConsentGrantNotSaved, aiConsentBlockNotSaved } = consentDialogWords.messages
const { readerCloudNoModel } = summaryWords.messages

/**
 * A select takes its other branch for a status that is neither granted nor denied, which reads as
 * not yet decided. In a plural, # becomes the count: 3 gives "3 recordings may still go to the
 * cloud."
 */
export const privacyWords = defineWords('desktop', {
  aiConsentGrantNotSaved,
  aiConsentBlockNotSaved,
  readerCloudNoModel,

  aiSharingTitle: 'AI in the cloud',
  aiSharingNote:
    'It writes summaries and answers questions. For this, transcripts, notes and your questions go to the AI providers that Quorvel works with.',
  aiSharingStatus: '{status, select, granted {Allowed} denied {Blocked} other {Not decided}}',
  aiSharingEffect:
    '{status, select, granted {Text is sent whenever you use it.} denied {Nothing is sent. AI on this computer goes on working.} other {Quorvel asks you before it sends anything.}}',
  aiSharingAllow: 'Allow',
  aiSharingBlock: 'Block',
  aiSharingAskAgain: 'Ask me again',

  cloudModel: 'Language model in the cloud',
  cloudModelNote: 'Writes your notes, summaries and answers, on each computer where you are signed in.',
  cloudModelOnly: 'Writes your notes, summaries and answers. There is no other one to choose.',
  cloudModelsNotLoaded: 'The language models could not be loaded.',
  cloudModelNotSaved: 'The language model was not changed',

  localPrivacyTitle: 'Recordings on this computer',
  localPrivacyNote:
    'You can keep all that you have recorded here to yourself. New recordings go on as you have chosen.',
  localPrivacyCount:
    '{count, plural, =0 {None of them can still go to the cloud.} one {One recording may still go to the cloud.} other {# recordings may still go to the cloud.}}',
  localPrivacyButton: 'Make all private',
  localPrivacyConfirmTitle: 'Make all recordings here private?',
  localPrivacyConfirmBody:
    'Nothing more of them is sent to the cloud. To send one later, change it on the page of that recording.',
  localPrivacyNone: 'All recordings here were private already',
  localPrivacyMarked: '{count, plural, one {One recording is private now} other {# recordings are private now}}',
  localPrivacyQueued:
    '{count, plural, one {The cloud still has to be told about one of them.} other {The cloud still has to be told about # of them.}}',
  localPrivacyFailed: 'The recordings were not made private',

  privacyCrashReports: 'Error reports',
  privacyCrashReportsNote:
    'When something breaks, Quorvel reports what happened. Nothing that was said, written or recorded is in it.',
  privacyCrashReportsSaveFailed: 'Your choice holds until you quit Quorvel, but it could not be saved',
  localBridgeMissing: 'This only works in the Quorvel application.',
})
