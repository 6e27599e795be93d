import { defineWords } from '@renderer/lib/i18n/define'

export const screenEditorWords = defineWords('desktop', {
  comingScreenEditor: 'Screen recording',
  comingScreenEditorTitle: 'Look it over before you send it',
  comingScreenEditorBody: 'You will watch and trim a screen recording here.',
})
