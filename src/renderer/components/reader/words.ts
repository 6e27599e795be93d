import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { afterStopWords } from '@renderer/meeting/after-stop/words'

export const readerWords = defineWords('desktop', {
  ...pageWords.messages,
  ...afterStopWords.messages,

  readerSpeaker: 'Speaker {label}',
  readerNoWords: 'This recording has no words yet.',
  readerComing: 'The player and editing come with a later version.',
  readerTranscript: 'Transcript',
  readerNotes: 'Notes',
  readerToTranscript: 'Go to the transcript',
  readerWording: 'Language of the transcript',
  readerOriginal: 'Original',
  readerTranslation: 'Translation',

  readerWhoSpoke: 'Who spoke',
  readerSpeakersPending: 'Working out who speaks when',
})
