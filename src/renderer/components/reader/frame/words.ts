import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const readerFrameWords = defineWords('desktop', {
  ...placeWords.messages,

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
