import { defineWords } from '@renderer/lib/i18n/define'

export const languageWords = defineWords('desktop', {
  languageUnknown: 'Unknown',
  languageAutoShort: 'Auto',
})

export const autoDetectWords = defineWords('upload', {
  autoDetect: 'Auto-detect',
})
