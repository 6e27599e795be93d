import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const collectionsWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,

  comingCollectionsBody: 'You will gather the recordings of a project or a customer here.',
})
