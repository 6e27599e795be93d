/*
 * Holds the English texts of the collection pages and joins them with four shared sets of words,
 * so that a component needs only this one set for its translations. Components look a text up by
 * its key and pass the values for its placeholders, and the model's phrases take the type of their
 * keys from here. A renamed key or placeholder therefore has to change together with the code that
 * uses it.
 */
import { collectionFormWords } from '@renderer/components/collections/words'
import { libraryRowWords } from '@renderer/components/library/words'
import { filingWords } from '@renderer/lib/collections/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

/**
 * The order of the spreads matters: where a key occurs twice, the later one wins, so the texts
 * written here replace shared ones of the same key. Plural forms are chosen by count, and # stands
 * for the number: in v2CollectionsCount, 1 gives "1 recording" and 3 gives "3 recordings". A form
 * may leave the number out, as v2CollectionsFiledSeries does for one series. The 12 in
 * v2CollectionsLastWeeks is plain text, so it must be changed by hand along with WEEKS_SHOWN in
 * the model, while v2CollectionsActivityLabel takes its weeks as a value.
 */
export const collectionsWords = defineWords('desktop', {
  ...placeWords.messages,
  ...libraryRowWords.messages,
  ...collectionFormWords.messages,
  ...filingWords.messages,

  v2CollectionsSidebarTitle: 'Collections',
  v2CollectionsSubtitle: 'Recordings that belong together',
  v2CollectionsCount: '{count, plural, one {# recording} other {# recordings}}',
  v2CollectionsOnlyHere: '{count, plural, other {# only here}}',
  v2CollectionsArchived: 'Archived',
  v2CollectionsEmpty: 'No collections yet',
  v2CollectionsEmptyBody: 'Gather the recordings of a project, a customer or a team in one place.',
  v2CollectionsLoadFailed: 'Your collections could not be loaded',
  v2CollectionsNotFound: 'This collection is gone',
  v2CollectionsNotFoundBody: 'It was deleted, or merged into another one. Its recordings are still in the library.',

  v2CollectionsPlaces: '{cloud, number} in the cloud, {here, number} on this computer',
  v2CollectionsPlacesCloud: '{cloud, number} in the cloud',
  v2CollectionsAsk: 'Ask about {name}',
  v2CollectionsAskEmpty: 'Ask reads the recordings in the cloud, and this collection has none yet.',
  v2CollectionsAskLeavesOut:
    '{count, plural, one {# recording on this computer is not included} other {# recordings on this computer are not included}}',
  v2CollectionsAskFailed: 'The chat was not started. Please try again.',
  v2CollectionsAdd: 'Add recordings',
  v2CollectionsMore: 'More actions',

  v2CollectionsTabRecordings: 'Recordings',
  v2CollectionsTabActions: 'Action items',
  v2CollectionsTabPeople: 'People',
  v2CollectionsTabSuggestions: 'Suggestions',
  v2CollectionsTabAbout: 'About',
  v2CollectionsNoRecordings: 'Nothing in here yet',

  v2CollectionsSelected: '{count, plural, other {# selected}}',
  v2CollectionsClear: 'Clear the selection',
  v2CollectionsTakeOut: 'Take out',
  v2CollectionsMove: 'Move to …',
  v2CollectionsCopy: 'Copy to …',
  v2CollectionsMoveTitle: 'Move {count, plural, one {# recording} other {# recordings}} to',
  v2CollectionsCopyTitle: 'Copy {count, plural, one {# recording} other {# recordings}} to',
  v2CollectionsMergeInto: 'Merge into …',
  v2CollectionsMergeTitle: 'Merge {name} into',
  v2CollectionsMergeBody: 'All of its recordings go there, and {name} goes away. This cannot be undone here.',
  v2CollectionsMerge: 'Merge',
  v2CollectionsTargetMove: 'Move',
  v2CollectionsTargetCopy: 'Copy',
  v2CollectionsTargetNone: 'There is no other collection.',
  v2CollectionsArchive: 'Archive',
  v2CollectionsUnarchive: 'Take out of the archive',
  v2CollectionsDelete: 'Delete collection',
  v2CollectionsDeleteTitle: 'Delete {name}?',
  v2CollectionsDeleteBody: 'Its recordings stay in the library.',

  v2CollectionsRemoveFailed: 'Could not take it out. Please try again.',
  v2CollectionsRemovedFrom: 'Removed from {name}',
  v2CollectionsMovedTo: 'Moved to {name}',
  v2LibrarySuggestionAddedTo: 'Added to {collection}',
  v2CollectionsMergedToast: '{name} is now part of {into}',
  v2CollectionsArchivedToast: '{name} is archived',
  v2CollectionsUnarchivedToast: '{name} is out of the archive',
  v2CollectionsDeletedToast: '{name} was deleted',
  v2CollectionsRestoreFailed: '{name} could not be brought back. Please try again.',
  v2CollectionsLocalNotAdded:
    '{count, plural, one {# recording} other {# recordings}} on this computer could not be added to {name}.',
  v2CollectionsDeleteFailed: 'The collection was not deleted. Please try again.',
  v2CollectionsAddedToast: 'Added {count, plural, one {# recording} other {# recordings}}',

  v2CollectionsAddTitle: 'Add recordings to {name}',
  v2CollectionsAddFilter: 'Search recordings',
  v2CollectionsAddButton: 'Add {count, plural, one {# recording} other {# recordings}}',
  v2CollectionsAddNone: 'No recording fits.',
  v2CollectionsAddMost: 'These are the {most, number} newest. Type to find older ones.',
  v2CollectionsAddFailed: 'Those that are still ticked were not added. Please try again.',

  v2CollectionsOverviewFailed: 'This could not be loaded',
  v2CollectionsActionsNone: 'Nothing is open',
  v2CollectionsMarkDone: 'Mark as done: {item}',
  v2CollectionsActionFailed: 'It was not saved. Please try again.',
  v2CollectionsActionsCutOf:
    'Showing the {shown, number} newest open items of {total, number}. Open a recording to see all of its own.',
  v2CollectionsActionsCut: 'Showing the {shown, number} newest open items. Open a recording to see all of its own.',

  v2CollectionsSuggestionsNone: 'Nothing else seems to belong here',
  v2CollectionsSuggestionAdd: 'Add',
  v2CollectionsSuggestionNo: 'Not here',
  v2CollectionsSuggestionRefused: 'It will not be suggested again',
  v2CollectionsSuggestionFailed: 'That was not saved. Please try again.',
  v2CollectionsSuggestionTitle: 'Its title says "{title}"',
  v2CollectionsSuggestionPeople: 'With {people}',

  v2CollectionsWho: 'Who is in it',
  v2CollectionsWhoNone: 'Nobody has been named yet.',
  v2CollectionsWhoMore: '{names} and {count, plural, other {# more}}',
  v2CollectionsMet: '{count, plural, one {# recording} other {# recordings}}',

  v2CollectionsFiledBy: 'What files here',
  v2CollectionsFiledTag: 'Filed automatically when a title has #{tag}.',
  v2CollectionsFiledSeries:
    '{count, plural, one {Every meeting of a calendar series.} other {Every meeting of # calendar series.}}',
  v2CollectionsFiledNext: 'Coming up: {times}.',
  v2CollectionsFiledTitle: 'Everything with "{text}" in its title.',
  v2CollectionsStopRule: 'Stop',
  v2CollectionsStopRuleNamed: 'Stop filing what has "{text}" in its title',
  v2CollectionsRuleStopped: 'Titles with "{text}" are no longer filed here',
  v2CollectionsRuleFailed: 'That was not changed. Please try again.',
  v2CollectionsFiledByHand: '{count, plural, other {# added by hand.}}',
  v2CollectionsFilingTag: 'Filed when a title has #{tag}.',
  v2CollectionsFilingPersonal: 'Only what you put here yourself.',
  v2CollectionsFilingPeople: 'Recordings with the people who are mostly met here are suggested.',

  v2CollectionsLastWeeks: 'Last 12 weeks',
  v2CollectionsActivityLabel:
    '{count, plural, one {# recording} other {# recordings}} in the last {weeks, number} weeks',
  v2CollectionsAboutNames: 'Also called',
  v2CollectionsAboutBrief: 'In one line',
})
