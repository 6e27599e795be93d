import { defineWords } from '@renderer/lib/i18n/define'

export const collectionColorWords = defineWords('desktop', {
  collectionColorBlue: 'Blue',
  collectionColorAmber: 'Amber',
  collectionColorRose: 'Rose',
  collectionColorLime: 'Lime',
  collectionColorEmerald: 'Emerald',
  collectionColorSlate: 'Slate',
})
