import { defineWords } from '@renderer/lib/i18n/define'

export const notesWords = defineWords('desktop', {
  notesResize: 'Height of the notes',
})
