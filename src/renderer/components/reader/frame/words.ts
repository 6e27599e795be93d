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
  readerMore: 'More',
  readerTabs: 'Parts of the recording',
  readerTabSummary: 'Summary',
  readerTabTranscript: 'Transcript',
  readerTabActionItems: 'Action items',
  readerTabNotes: 'Notes',
  readerTabScreenshots: 'Screenshots',
  readerTabChat: 'Chat',
  readerSide: 'About this recording',

  v2ReaderKeptLocal: 'Kept on this computer',
  v2ReaderKeptLocalHint: 'Nothing of this recording is sent to the cloud.',
  v2ReaderKeptCloud: 'In the cloud',

  readerAsk: 'Ask about this recording',
  readerAskSend: 'Ask',
})
