/*
 * Holds the English texts for adding a term to the dictionary and for correcting it in a
 * transcript.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { correctionWords } from '@renderer/lib/reader/words'

/**
 * `{term}`, `{text}` and `{count}` are filled in by the callers. The plural form follows the
 * count: 1 gives "1 match replaced", 3 gives "3 matches replaced".
 */
export const dictionaryWords = defineWords('desktop', {
  v2DictAdd: 'Add to dictionary',
  v2DictHeard: 'Heard as “{text}”',
  v2DictCorrect: 'How it is written',
  v2DictHint: 'Future transcripts will know this word.',
  v2DictFixToo: 'Also correct it in this transcript',
  v2DictSave: 'Add',

  v2FixDone: '{count, plural, one {# match replaced} other {# matches replaced}}',
  v2FixFailed: correctionWords.messages.v2FixFailed,
  v2FixAddedToDictionary: '“{term}” is in your dictionary',
  v2DictAlreadyIn: '“{term}” was in your dictionary already',
  v2FixDictionaryFull: 'Your dictionary is full, so “{term}” was not added',
  v2FixDictionaryTooLong: '“{term}” is too long for the dictionary',
  v2DictAddFailed: '“{term}” was not added to your dictionary',
})
