import { defineWords } from '@renderer/lib/i18n/define'

export const pageWords = defineWords('desktop', {
  pageFailedTitle: 'This page could not be shown',
  pageFailedBody: 'Your recordings are safe, and the rest of Quorvel still works.',
  pageFailedRetry: 'Try again',
  goHome: 'Go to Home',
  goToRecordings: 'See all recordings',

  comingNote: 'Comes with a later version',
})
