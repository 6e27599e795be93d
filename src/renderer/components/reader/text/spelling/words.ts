import { defineWords } from '@renderer/lib/i18n/define'

export const spellingWords = defineWords('desktop', {
  readerSpelling: 'Spelling',
  readerSpellingFound:
    '{count, plural, one {# word is spelled differently in your dictionary} other {# words are spelled differently in your dictionary}}',
  readerSpellingPlaces: '{count, plural, one {# place} other {# places}}',
  readerSpellingReplace: 'Replace',
  readerSpellingReplaceAll: 'Replace all',
  readerSpellingReplaceLabel: 'Replace “{from}” with “{to}”',
  readerSpellingReplaceOneLabel: 'Replace “{from}” at {time}',
  readerSpellingKeep: 'Keep “{from}”',
  readerSpellingApplied:
    '{count, plural, one {# word was corrected by your dictionary} other {# words were corrected by your dictionary}}',
  readerSpellingShow: 'Show the words at {time}',
  readerSpellingUndo: 'Undo',
  readerSpellingBusy: 'This recording is being changed. Try again in a moment.',
  readerSpellingFailed: 'The spelling was not changed.',
})
