import { defineWords } from '@renderer/lib/i18n/define'

export const recoverWords = defineWords('desktop', {
  comingRecover: 'Recover recordings',
  comingRecoverTitle: 'Nothing gets lost',
  comingRecoverBody: 'A recording that was cut short will wait here to be brought back.',
})
