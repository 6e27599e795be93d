import { defineWords } from '@renderer/lib/i18n/define'

export const collectionColorWords = defineWords('desktop', {
  collectionColorBlue: 'Blue',
  collectionColorAmber: 'Amber',
  collectionColorRose: 'Rose',
  collectionColorLime: 'Lime',
  collectionColorEmerald: 'Emerald',
  collectionColorSlate: 'Slate',
})

export const filingWords = defineWords('desktop', {
  v2CollectionsUndo: 'Undo',
  v2CollectionsTargetFailed: 'That did not work. Please try again.',
})
