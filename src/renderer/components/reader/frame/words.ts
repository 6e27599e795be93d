import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const readerFrameWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,

  readerRecording: 'Recording',
  readerNotFound: 'This recording is not here',
  readerNotFoundBody: 'It may have been deleted, or it belongs to another account.',
  readerFailed: 'This recording could not be opened',
  readerInProgress: 'Being transcribed',
  readerInProgressBody:
    '{status, select, uploading {The recording is on its way to the cloud.} queued {It is waiting for its turn.} other {The words appear here as soon as they are ready.}}',
  readerRefresh: 'Check now',

  readerBack: 'Back',
  readerPosition: '{position, number} of {total, number}',
  readerPrevious: 'Previous recording',
  readerNext: 'Next recording',
  readerMore: 'More actions',
  readerTabs: 'Parts of the recording',
  readerTabSummary: 'Summary',
  readerTabTranscript: 'Transcript',
  readerTabActionItems: 'Action items',
  readerTabNotes: 'Notes',
  readerTabScreenshots: 'Screenshots',
  readerTabChat: 'Chat',
  readerSummaryArrived: 'New',
  readerSide: 'About this recording',

  readerName: 'Name of the recording',
  readerRename: 'Rename',
  txDetailRenamedTo: 'Renamed to {name}',
  txDetailRenameFailed: 'The name was not changed',

  readerSuggestNames: 'Suggest names',
  readerUseName: 'Call it "{name}"',
  readerNamesWorking: 'Looking for names',
  readerNamesFailed: 'No names came back. Your recording is as it was.',
  readerNamesNoModel: 'No language model is ready on this computer. You can add one in Local Mode settings.',
  readerNamesPaused: 'The language model waits while this computer records.',
  readerNamesNoConsent: 'Cloud AI is off, so no names were suggested.',
  readerNamesConsentReason: 'To suggest names, cloud AI needs the text of this recording.',

  readerDelete: 'Delete',
  readerDeleteTitle: 'Delete this recording?',
  readerDeleteBody: 'It moves to the trash, with its sound and text.',
  readerKeep: 'Keep it',
  readerUndo: 'Undo',
  readerUndoFailed: 'The recording is still in the trash',
  v2ReaderDeleted: 'Recording deleted',
  v2ReaderDeleteFailed: 'The recording was not deleted',
  readerRemoveShared: 'Remove from my list',
  readerRemoveSharedTitle: 'Remove from your list?',
  readerRemoveSharedBody: 'Only your own list changes. The recording stays with the person who shared it.',
  readerRemoveSharedConfirm: 'Remove',
  v2ReaderRemovedShared: 'Removed from your list',
  v2ReaderRemoveSharedFailed: 'The recording is still in your list',

  readerVersionToOriginal: 'Show the original transcript',
  readerVersionToLatest: 'Show the latest transcript',
  readerVersionShowingOriginal: 'Showing the original transcript',
  readerVersionShowingLatest: 'Showing the latest transcript',
  readerVersionFailed: 'The transcript was not changed',

  readerShortcuts: 'Keyboard shortcuts',
  readerKeysPlay: 'Play or pause',
  readerKeysSeek: 'Back or forward 5 seconds',
  readerKeysList: 'Next or previous recording',
  readerKeysAsk: 'Ask about this recording',
  readerKeysFind: 'Find and replace in the transcript',
  readerKeysBack: 'Go back',
  readerKeysThese: 'Show these shortcuts',

  v2ReaderKeptLocal: 'Kept on this computer',
  v2ReaderKeptLocalHint: 'Nothing of this recording is sent to the cloud.',
  v2ReaderKeptCloud: 'In the cloud',

  readerAsk: 'Ask about this recording',
  readerAskSend: 'Ask',
})
