/*
 * Words the place of a slide hit; `{time}` takes clock text such as 0:05.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const slideWords = defineWords('desktop', {
  v2SearchOnSlide: 'On a slide at {time}',
})
