/*
 * Spreads the shared activity messages into one desktop set and adds three texts of its own after
 * them.
 */
import { activityWords } from '@renderer/lib/activity/words'
import { defineWords } from '@renderer/lib/i18n/define'

export const activityCenterWords = defineWords('desktop', {
  ...activityWords.messages,

  activityNothing: 'Nothing is running. Uploads, transcriptions and saves show here while you go on working.',
  activityHide: 'Hide',

  toastsLabel: 'Notifications',
})
