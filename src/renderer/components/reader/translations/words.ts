import { defineWords } from '@renderer/lib/i18n/define'

export const translationWords = defineWords('desktop', {
  v2ReaderLangTabs: 'Language of the transcript',
  v2ReaderLangOriginal: 'Original',
  v2ReaderLangTranslation: 'Translation',
  v2ReaderLangFailedTitle: 'The translation failed',
  v2ReaderLangFailedBody: 'The translation stopped here.',
  v2ReaderLangRetry: 'Go on',
  v2ReaderLangRunning: 'Translating, {percent, number} %',
  v2ReaderLangLoadFailed: 'The translation could not be loaded.',
  v2ReaderLangRemove: 'Remove the translation into {language}',
  v2ReaderLangRemoveTitle: 'Remove the translation into {language}?',
  v2ReaderLangRemoveBody: 'It goes for everyone who can open the recording. The original stays.',
  v2ReaderLangRemoveConfirm: 'Remove',
  v2ReaderLangRemoveFailed: 'The translation was not removed',
  v2ReaderLangLocalNote: 'Translated on this computer by a language model.',
  v2ReaderLangDailyLimit: 'You have reached the number of translations for today. Try again tomorrow.',
  v2ReaderLangLimitReached: 'A recording can have {limit, number} translations. Remove one first.',
  v2ReaderLangStartFailed: 'The translation was not started',

  readerTranslate: 'Translate…',
  readerTranslateCloud: 'Translate in the cloud…',
  readerTranslateHere: 'Translate on this computer…',
  readerTranslateTitle: 'Translate the transcript',
  readerTranslateBody:
    'A language model translates it in the cloud while you read on. Everyone who can open the recording sees it.',
  readerTranslateTo: 'Translate into',
  readerTranslateChoose: 'Choose a language',
  readerTranslateStart: 'Translate',
  readerTranslateConsent: 'To translate this recording, cloud AI needs its text.',
})
