import { defineWords } from './define'

/** Words that mean the same on every screen. */
export const commonWords = defineWords('common', {
  areYouSure: 'Are you sure?',
  cancel: 'Cancel',
  close: 'Close',
  confirm: 'Confirm',
  dismiss: 'Dismiss',
  done: 'Done',
  labelled: '{label}: {value}',
  loading: 'Loading',
  productName: 'Quorvel',
  tryAgain: 'Try again',
})
