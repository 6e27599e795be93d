import { defineWords } from '@renderer/lib/i18n/define'

export const readerWords = defineWords('desktop', {
  readerSpeaker: 'Speaker {label}',
})
