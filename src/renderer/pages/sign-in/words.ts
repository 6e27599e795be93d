import { defineWords } from '@renderer/lib/i18n/define'

export const passwordResetWords = defineWords('desktop', {
  signInResetFailed: 'The link could not be sent. Try again.',
})

export const signInWords = defineWords('login', {
  title: 'Sign in',
  newHere: 'New here? {link}',
  createAccount: 'Create an account',
  signInWith: 'Sign in with {provider}',
  orWithEmail: 'or with e-mail',
  email: 'E-mail',
  emailMissing: 'Enter your e-mail.',
  emailMalformed: 'This does not look like an e-mail address.',
  password: 'Password',
  passwordMissing: 'Enter your password.',
  showPassword: 'Show the password',
  hidePassword: 'Hide the password',
  rememberMe: 'Remember my e-mail',
  forgotPassword: 'Forgot password?',
  submit: 'Sign in',
  submitting: 'Signing in',
  back: 'Back',

  browserTitle: 'Go on in your browser',
  browserBody: 'Sign in with {provider} there. Quorvel comes back by itself.',
  browserSignUpBody: 'Create your account there. Quorvel then signs you in by itself.',
  browserOpenAgain: 'Open it again',
  anotherWay: 'Sign in another way',

  resetTitle: 'Choose a new password',
  resetBody: 'We send you a link for it.',
  resetSubmit: 'Send the link',
  resetSentTitle: 'The link is on its way',
  resetSentBody: 'To {email}, if it has an account.',
  backToSignIn: 'Back to sign in',
  mailStaysHere: 'The e-mail stays on this computer. {link}',
  mailboxFailed: 'The mailbox could not be opened. Try again.',
  openMailbox: 'Open the mailbox',

  unconfirmedTitle: 'Confirm your e-mail first',
  unconfirmedBody: 'Open the link we sent to {email}, then come back here.',
  unconfirmedStill: 'It is not confirmed yet.',
  checkEmailContinue: 'Done, sign in',
  checkEmailResend: 'Send again',
  checkEmailResendIn: 'Send again in {seconds} s',
  checkEmailResent: 'A new link is on its way.',
  checkEmailResendFailed: 'The e-mail could not be sent. Try again in a minute.',

  sampleFirstName: 'Mara',
  sampleFirstWords: 'Can the port office live with a closed footpath?',
  sampleSecondName: 'Tomás',
  sampleSecondWords: 'I asked them on Friday. They can, as long as the ferry side stays open.',
  sampleThirdName: 'Priya',
  sampleThirdWords: 'Then we put up',
  sampleThirdTail: 'the signs on',
  sampleSummary: 'The footpath closes, the ferry side stays open.',
})
