import { defineWords } from '@renderer/lib/i18n/define'

export const supportWords = defineWords('desktop', {
  comingSupport: 'Support',
  comingSupportTitle: 'Talk to us',
  comingSupportBody: 'You will write to our team here, and read the replies.',
})
