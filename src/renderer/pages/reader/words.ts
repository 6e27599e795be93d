import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'

export const readerWords = defineWords('desktop', {
  ...pageWords.messages,

  readerSpeaker: 'Speaker {label}',
  readerNoWords: 'This recording has no words yet.',
  readerNotFound: 'This recording is not here',
  readerNotFoundBody: 'It may have been deleted, or it belongs to another account.',
  readerFailed: 'This recording could not be opened',
  readerComing: 'The summary and the player come with a later version.',

  comingReader: 'Recording',
})
