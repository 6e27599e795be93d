import { findUserByEmail, type User } from '@cloud/areas/account/users'
import { deliverMail } from '@cloud/areas/mail/mail'
import { mailWords } from '@cloud/areas/mail/words'
import type { Store } from '@cloud/store/store'
import { ACCOUNT_PATH, SIGN_UP_PATH } from '@shared/cloud/sign-in'
import { DAY, HOUR } from '@shared/time/durations'
import { createEmailLink } from './email-links'

const mail = mailWords.messages

export const CONFIRMATION_PATH = '/confirm'

export function sendConfirmation(store: Store, user: User): void {
  store.transaction(() => {
    const token = createEmailLink(store, user.id, 'confirmation', DAY)
    deliverMail(store, {
      to: user.email,
      kind: 'confirmation',
      subject: mail.confirmSubject,
      text: mail.confirmText,
      linkLabel: mail.confirmLink,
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
          subject: mail.resetSubject,
          text: mail.resetText,
          linkLabel: mail.resetSubject,
          linkPath: `${ACCOUNT_PATH}?token=${createEmailLink(store, user.id, 'reset', HOUR)}`,
        }
      : {
          subject: mail.unknownSubject,
          text: mail.unknownText,
          linkLabel: mail.createAccount,
          linkPath: SIGN_UP_PATH,
        }
    deliverMail(store, { to: email, kind: 'reset', ...message })
  })
}
