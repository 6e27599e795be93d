import { defineWords } from '@renderer/lib/i18n/define'
import { libraryPageWords } from '../words'

export const inboxWords = defineWords('desktop', {
  ...libraryPageWords.messages,

  v2InboxSubtitle: 'Nothing changes until you say so',
  v2InboxEmpty: 'Nothing to tidy',
  v2InboxEmptyBody: 'Suggestions for names, titles and collections wait here for your yes or no.',
  v2InboxLoadFailed: 'The suggestions could not be loaded',

  v2InboxAccept: 'Accept',
  v2InboxNotThis: 'Not this',
  v2InboxUndo: 'Undo',
  v2InboxReload: 'Reload',
  v2InboxTryAgain: 'Try again',
  v2InboxChanged: 'This suggestion changed. Reload to see the new one.',
  v2InboxDictionaryFull: 'Your dictionary is full. Remove a word in Settings first.',
  v2InboxAnswerFailed: 'Could not save your answer. Please try again.',
  v2InboxNotSuggestedAgain: 'Not suggested again',
  v2HomeUntitledRecording: 'Untitled recording',

  v2InboxSpeakers: 'Speaker names',
  v2InboxSpeakerIs: 'Speaker {label} is {name}?',
  v2InboxSpeakerNamed: 'Speaker {label} is now {name}',
  v2InboxAcceptYou: 'Accept all that are you ({count, number})',
  v2InboxListen: 'Listen',
  v2InboxStop: 'Stop',
  v2InboxListenFailed: 'Could not play this recording',

  v2InboxTitles: 'Better titles',
  v2InboxTitleQuestion: 'Rename "{title}" to',
  v2InboxTitleField: 'New title of {title}',
  v2InboxTitleRenamed: 'Renamed to "{title}"',
  v2InboxAcceptAll: 'Accept all ({count, number})',

  v2InboxCollections: 'Collections',
  v2InboxBelongsIn: 'Belongs in {name}?',
  v2InboxAdd: 'Add',
  v2InboxAddedTo: 'Added to {name}',
  v2InboxAddAll: 'Add all {count, number} to {name}',
  v2InboxMoreEvidence: '+{count, number} more',
  v2InboxEvidenceTitle: 'Its title says "{title}"',

  v2InboxPeople: 'People',
  v2InboxPeopleMerged: '{from} and {into} are one person now',
  v2InboxPersonRenamed: 'Renamed to {name}',
  v2InboxPersonHidden: '{name} is no longer listed among people',

  v2InboxNewCollections: 'New collections',
  v2InboxNewQuestion: '{count, plural, other {# recordings in no collection}} mention {terms}. Make a collection?',
  v2InboxNewTerm: '"{term}"',
  v2InboxNewName: 'Collection name',
  v2InboxNewMake: 'Make collection',
  v2InboxNewAddTo: 'Add to {name}',
  v2InboxCollectionMade: 'Made {name} with {count, plural, one {# recording} other {# recordings}}',
  v2InboxCollectionFilled: 'Added {count, plural, one {# recording} other {# recordings}} to {name}',

  v2InboxDictionary: 'Dictionary',
  v2InboxDictionaryQuestion: 'These look like one name. Which spelling is right?',
  v2InboxSpellingUses: '{spelling}, in {count, plural, one {# recording} other {# recordings}}',
  v2InboxUse: 'Use {spelling}',
  v2InboxFixPast: 'Also correct {count, plural, one {# past transcript} other {# past transcripts}}',
  v2InboxDictionaryAdded: 'Added {spelling} to your dictionary',
  v2InboxDictionaryFixed:
    'Added {spelling} to your dictionary, and corrected {count, plural, one {# transcript} other {# transcripts}}',

  v2InboxMerges: 'Collections that look alike',
  v2InboxMergeQuestion: 'Merge {from} into {into}?',
  v2InboxMergeSize: '{name}: {count, plural, one {# recording} other {# recordings}}',
  v2InboxMergeReason:
    '{reason, select, same_name {They have the same name.} similar_name {Their names are alike.} other {{shared, plural, one {# recording is} other {# recordings are}} in both.}}',
  v2InboxMerge: 'Merge',
  v2InboxMerged: 'Merged into {name}',

  v2InboxRules: 'File automatically',
  v2InboxRuleQuestion: 'Put everything from "{label}" into {name}?',
  v2InboxRuleTitle: 'Put everything with "{label}" in its title into {name}?',
  v2InboxRuleFacts:
    '{matched, plural, one {# recording there fits} other {# recordings there fit}}. {wouldFile, plural, =0 {No other one would move now.} one {# more would join them now.} other {# more would join them now.}}',
  v2InboxRuleOn: 'Turn on',
  v2InboxRuleDone: 'On from now: {label} into {name}',

  v2InboxPreviewEmpty: 'Pick a suggestion to see its recording here.',
})
