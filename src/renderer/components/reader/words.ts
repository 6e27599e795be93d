import { defineWords } from '@renderer/lib/i18n/define'

export const readerWords = defineWords('desktop', {
  readerWording: 'Language of the transcript',
  readerOriginal: 'Original',
  readerTranslation: 'Translation',
})
