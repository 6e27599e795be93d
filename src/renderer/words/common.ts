/** Words that mean the same on every screen. */
export const common = {
  areYouSure: 'Are you sure?',
  cancel: 'Cancel',
  close: 'Close',
  confirm: 'Confirm',
  dismiss: 'Dismiss',
  loading: 'Loading',
  productName: 'Quorvel',
  tryAgain: 'Try again',
}
