import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const calendarWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,

  comingCalendarBody: 'Your meetings will stand here, day by day, each with its recording.',
})
