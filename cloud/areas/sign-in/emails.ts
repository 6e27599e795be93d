import { findUserByEmail, type User } from '@cloud/areas/account/users'
import { deliverMail } from '@cloud/areas/mail/mail'
import type { Store } from '@cloud/store/store'
import { ACCOUNT_PATH, SIGN_UP_PATH } from '@shared/cloud/sign-in'
import { DAY, HOUR } from '@shared/time/durations'
import { createEmailLink } from './email-links'

export const CONFIRMATION_PATH = '/confirm'

export function sendConfirmation(store: Store, user: User): void {
  store.transaction(() => {
    const token = createEmailLink(store, user.id, 'confirmation', DAY)
    deliverMail(store, {
      to: user.email,
      kind: 'confirmation',
      subject: 'Confirm your e-mail',
      text: 'One step is left before you can sign in to Quorvel. The link works for a day.',
      linkLabel: 'Confirm e-mail',
      linkPath: `${CONFIRMATION_PATH}?token=${token}`,
    })
  })
}

/** An address without an account gets an e-mail too, so that nobody waits for one in vain. */
export function sendPasswordReset(store: Store, email: string): void {
  const user = findUserByEmail(store, email)
  store.transaction(() => {
    const message = user
      ? {
          subject: 'Choose a new password',
          text: 'The link works once, for an hour. If you did not ask for it, do nothing: your password stays as it is.',
          linkLabel: 'Choose a new password',
          linkPath: `${ACCOUNT_PATH}?token=${createEmailLink(store, user.id, 'reset', HOUR)}`,
        }
      : {
          subject: 'No account has this address',
          text: 'Somebody asked for a new password for it. Check the spelling in Quorvel, or create an account.',
          linkLabel: 'Create an account',
          linkPath: SIGN_UP_PATH,
        }
    deliverMail(store, { to: email, kind: 'reset', ...message })
  })
}
