import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const peopleWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,
})
