import { defineWords } from '@renderer/lib/i18n/define'

export const floatingRecorderWords = defineWords('desktop', {
  floatingRecorderIdle: 'Nothing is being recorded',
})
