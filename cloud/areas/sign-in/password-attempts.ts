import { normalizeEmail } from '@cloud/areas/mail/address'
import { Refusal } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { HOUR, MINUTE } from '@shared/time/durations'

const FREE_ATTEMPTS = 5

/**
 * After five wrong passwords an address gets one attempt a minute, whether or not it has an account.
 * Call it before the password is checked, so that guesses sent together all count. An attempt that lies ahead was made
 * before the clock was set back: nobody waits until then.
 */
export function countPasswordAttempt(store: Store, email: string): void {
  store.run('DELETE FROM password_attempts WHERE last_at < ?', store.timeIn(-HOUR))
  const isAllowed = store.run(
    `INSERT INTO password_attempts (email, count, last_at) VALUES (?, 1, now())
     ON CONFLICT DO UPDATE SET count = count + 1, last_at = now()
     WHERE count < ? OR last_at <= ? OR last_at > now()`,
    normalizeEmail(email),
    FREE_ATTEMPTS,
    store.timeIn(-MINUTE),
  )
  if (!isAllowed) throw new Refusal(429, 'over_request_rate_limit', FAILURE_SENTENCES.signInTooManyTries)
}

export function clearPasswordAttempts(store: Store, email: string): void {
  store.run('DELETE FROM password_attempts WHERE email = ?', normalizeEmail(email))
}
