import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { libraryWords } from '@renderer/lib/library/words'
import { placeWords } from '@renderer/lib/navigation/words'
import { syncWords } from '@renderer/lib/sync/words'

export const libraryPageWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,
  ...libraryWords.messages,
  ...syncWords.messages,

  libraryFailedCount: '{count, plural, other {# could not be transcribed}}',
  libraryCounting: 'Looking for what is new',
  libraryTranscribing: '{count, plural, other {# being transcribed}}',

  libraryToday: 'Today',
  libraryYesterday: 'Yesterday',
  libraryEarlier: 'Earlier',
  libraryThisComputer: 'This computer',
  libraryNeverSent: 'Never sent to the cloud',
  libraryNotSynced: 'Not synced. It is safe on this computer.',
  libraryNotTranscribed: 'Could not be transcribed',
  libraryBeingTranscribed: 'Being transcribed',
  librarySource: '{source, select, meeting {Meeting} live {Microphone} screen {Screen} link {Link} other {Upload}}',

  libraryEmptyAll: 'Nothing recorded yet',
  libraryEmptyAllBody: 'Your first recording appears here as soon as it is saved.',
  libraryEmptyMeetings: 'No meetings yet',
  libraryEmptyMeetingsBody: 'The meetings you record gather here.',
  libraryEmptyImports: 'No uploads or links yet',
  libraryEmptyImportsBody: 'Files and links that you turn into text gather here.',
  libraryEmptyLocal: 'Nothing is kept only here',
  libraryEmptyLocalBody: 'A recording that is not in the cloud appears here.',

  libraryStale: 'The cloud did not answer. This is what this computer knows.',
  libraryFailed: 'Your recordings could not be loaded',

  libraryComingSuggestionsTitle: 'Where things belong',
  libraryComingSuggestionsBody: 'Suggestions for the collection of each recording will wait here for your yes or no.',
  libraryComingSharedTitle: 'From other people',
  libraryComingSharedBody: 'The recordings that others share with you will be listed here.',
  libraryTrash: 'Trash',
  libraryComingTrashTitle: 'A second chance',
  libraryComingTrashBody: 'Recordings that you move to the trash will wait here for a while.',

  libraryDelete: 'Delete',
  libraryDeleteNamed: 'Delete {name}',
  libraryDeleteTitle: 'Delete this recording?',
  libraryDeleteCloud: 'Its sound and text go from the cloud and from all your devices. This cannot be undone.',
  libraryDeleteLocal: 'It is only on this computer. Its sound and text go for good.',
  libraryDeleteKeep: 'Keep it',
  libraryDeleted: 'Recording deleted',
  libraryDeleteFailed: 'The recording was not deleted',
})
