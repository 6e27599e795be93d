import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const askWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,

  comingAskBody: 'You will ask in your own words, and get the answer with the moment it was said.',
  comingPromptsTitle: 'Questions worth keeping',
  comingPromptsBody: 'The prompts and note blueprints you use again and again will be kept here.',
})
