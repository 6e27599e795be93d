/*
 * Holds the sentences for failed sign-ins and sign-outs; callers fill `{detail}` and `{provider}`
 * through the second argument of `t`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const accountWords = defineWords('desktop', {
  signInFailed: 'Signing in did not work. Try again.',
  signInSsoFailedDetail: 'Signing in through the browser did not work: {detail}',
  signUpTimedOut: 'The browser did not come back. If you created your account there, sign in with it here.',
  signInSsoTimedOut: '{provider} did not answer.',
  mtgAuthSignOutFailed: 'Signing out did not work, so you are still signed in. Try again.',
})
