/*
 * Holds the English texts of the dialog for translating and tidying up, by key. Types derived from
 * this table let other modules name only keys that exist here. Some texts are filled into others:
 * 90 seconds become "1 minute 30 seconds" through `txPostEtaMinutesSeconds`, and that goes into
 * `{time}` of `txPostEta`. The tests find controls by these texts, so rewording one can break
 * them.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * The names in braces must match the values that callers pass. In the plural forms `#` prints the
 * count, and an exact `=0` goes before the general forms, so `txPostQueue` reads "Queue" for 0,
 * "Queue 1 action" for 1 and "Queue 2 actions" for 2. `percent` is a number such as 40, not a
 * fraction.
 */
export const applyWords = defineWords('desktop', {
  txPostTitle: 'Translate or tidy up',
  txPostBody:
    'Pick one or more Quorvel Local transformations. They run on this computer, and what was said stays as it is.',
  txPostBulk: '{count, plural, one {# recording} other {# recordings}}',
  txPostFormat: 'Format',
  txPostPrivacy: 'Privacy',
  txPostAutoPunctuation: 'Auto punctuation',
  txPostAutoPunctuationHint: 'Add periods, commas, and question marks',
  txPostTextFormatting: 'Text formatting',
  txPostTextFormattingHint: 'Capitalize names, format numbers and dates',
  txPostFillerRemove: 'Remove filler words',
  txPostFillerRemoveHint: 'Leave out "um", "uh" and the like',
  txPostFillerKeep: 'Preserve filler words',
  txPostFillerKeepHint: 'Keep every "um" while the rest is tidied',
  txPostPii: 'Redact PII',
  txPostPiiHint: 'Mask names, emails, phone numbers, addresses',
  txPostProfanity: 'Filter profanity',
  txPostProfanityHint: 'Mask swear words',
  txPostTranslate: 'Translate',
  txPostTranslateHint: 'Into a language of your choice, as a tab of its own',
  txPostTranslateUnavailable: 'Translate is unavailable on the Translated tab',
  txPostNeedsTranslation: 'The other changes apply to the translation, so choose Translate first.',
  txPostPickLanguage: 'Pick a target language:',
  txPostSpokenInIt:
    '{count, plural, one {# recording is in this language already and is left out.} other {# recordings are in this language already and are left out.}}',
  txPostMoreLanguages: 'More languages',
  txPostHideLanguages: 'Hide full language list',
  txPostTranslateToLanguage: 'Translate into {language}',
  txPostQueue: '{count, plural, =0 {Queue} one {Queue # action} other {Queue # actions}}',
  txPostFailed: 'Nothing was queued',
  txPostNoModel: 'No language model is ready on this computer.',
  txPostOpenSettings: 'Open Local Mode settings',
  txPostWaiting: 'A change of this transcript waits for its turn.',
  txPostRunning: 'This transcript is being changed, {percent, number} %',
  txPostCancelJob: 'Stop it',

  v2LibraryBulkCollecting: 'Collecting the transcripts',
  v2LibraryBulkDownloadSomeFailed:
    '{count, plural, one {# transcript} other {# transcripts}} could not be read. Please try again.',

  txPostEta: 'About {time} in all',
  txPostEtaLoading: 'Working out how long it takes',
  txPostEtaUnknown: 'How long it takes is not known.',
  txPostEtaUnderSecond: 'under a second',
  txPostEtaSeconds: '{seconds, plural, one {# second} other {# seconds}}',
  txPostEtaMinutes: '{minutes, plural, one {# minute} other {# minutes}}',
  txPostEtaMinutesSeconds:
    '{minutes, plural, one {# minute} other {# minutes}} {seconds, plural, one {# second} other {# seconds}}',
})
