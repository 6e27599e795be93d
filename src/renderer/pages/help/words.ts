import { defineWords } from '@renderer/lib/i18n/define'

export const helpWords = defineWords('desktop', {
  comingHelpCenter: 'Help centre',
  comingHelpCenterTitle: 'Guides for everything',
  comingHelpCenterBody: 'Longer articles will be here. Short help and the shortcuts are ready now.',
  comingHelpCenterAction: 'Open help',
})
