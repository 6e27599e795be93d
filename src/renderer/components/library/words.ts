import { defineWords } from '@renderer/lib/i18n/define'
import { libraryWords } from '@renderer/lib/library/words'

export const libraryRowWords = defineWords('desktop', {
  ...libraryWords.messages,

  libraryStale: 'The cloud did not answer. This is what this computer knows.',

  v2LibraryKeptComputer: 'This computer',
  v2LibraryKeptComputerHint: 'It was never sent to the cloud.',
  v2LibraryKeptText: 'Text only',
  v2LibraryKeptTextHint: 'The text is in the cloud. The sound stays on this computer.',
  offlineBadgeLabel: 'Local',
  offlineBadgeTitle: 'Transcribed locally on this device',
  offlineBadgeAriaLabel: 'Transcribed in Local mode',
  v2LibraryLocalNeverUploaded: 'Never sent to the cloud',
  v2LibraryLocalTextSynced: 'Only its text is in the cloud',
  v2LibrarySharedBy: 'Shared by {name}',
  v2LibrarySharedWithYou: 'Shared with you',

  v2LibrarySource: '{source, select, meeting {Meeting} live {Live} mic {Microphone} link {Link} other {Upload}}',
  v2LibraryStageSyncing: 'On its way to the cloud',
  v2LibraryStageUploading: 'Being uploaded',
  v2LibraryStageQueued: 'Waiting to be transcribed',
  v2LibraryStageTranscribing: 'Being transcribed',
  v2LibraryStagePercent: '{stage}, {percent, number} %',
  v2LibraryStageOffline: 'Waits for a connection. It is safe on this computer.',
  v2LibraryFailedSync: 'Not synced. It is safe on this computer.',
  v2LibraryFailedLocal: 'Could not transcribe. Its sound is safe.',
  v2LibraryFailedTranscription: 'Could not transcribe.',
  v2LibraryRetry: 'Retry',
  v2LibraryRetryTitle: 'Transcribe it again?',
  v2LibraryRetryBody: 'The cloud starts once more with the sound that it has.',

  v2LibrarySelectRecording: 'Select {name}',
  v2LibrarySelectAll: 'Select all recordings',
  v2LibrarySelectGroup: 'Select {group}',
  v2LibraryAddCollection: 'Add to collection',
  v2LibraryAddCollectionLabel: 'Add {name} to a collection',

  v2LibraryGroupToday: 'Today',
  v2LibraryGroupYesterday: 'Yesterday',
  v2LibraryGroupThisWeek: 'This week',
  v2LibraryGroupThisMonth: 'This month',
  v2LibraryDateRange: '{from} to {to}',

  v2LibraryColName: 'Name',
  v2LibraryColCollections: 'Collections',
  v2LibraryColSource: 'Source',
  v2LibraryColLength: 'Length',
  v2LibraryColWhen: 'When',
  v2LibraryColKept: 'Kept',
})
