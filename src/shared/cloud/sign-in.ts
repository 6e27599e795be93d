/** Who can vouch for a person in the browser. `azure` is shown as Microsoft. */
export const SIGN_IN_PROVIDERS = ['google', 'azure', 'apple'] as const
export type SignInProvider = (typeof SIGN_IN_PROVIDERS)[number]

/** What a person can do in the browser to come back signed in. */
export type BrowserSignInMethod = SignInProvider | 'signup'

export const MIN_PASSWORD_LENGTH = 10

/** The redirect of an e-mail that was asked for in the application: its page sends the person back there. */
export const APP_EMAIL_REDIRECT = 'quorvel://auth/callback'

/** A confirmation or reset e-mail goes to one address at most this often. */
export const RESEND_COOLDOWN_SECONDS = 60

/** Paths on the API origin. */
export const AUTH_PATH = '/auth/v1'
/** Trades the installation's secret for a ticket, with which one page of the service on this computer opens once. */
export const PAGE_TICKETS_PATH = '/api/v1/page-tickets'

/** Paths on the web origin. */
export const AUTHORIZE_PATH = `${AUTH_PATH}/authorize`
export const SIGN_UP_PATH = '/login?mode=signup&source=desktop'
export const ACCOUNT_PATH = '/app/account'
/** Where a service on this computer shows the e-mails that it would have sent. */
export const MAILBOX_PATH = '/mailbox'
