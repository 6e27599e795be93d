/*
 * Answers the sign-in client: it trades a password or a refresh token for a grant, shows and
 * changes the user, signs out, and sends the e-mails for reset and confirmation. Bodies and
 * queries are validated first, and failures leave as a `Refusal` with a code. The signed-in routes
 * take user and session from `requireUser`. Password sign-in depends on its order: count the
 * attempt, check the password, read the user again, and only then clear the count.
 */
import { findUserByEmail } from '@cloud/areas/account/users'
import { normalizeEmail } from '@cloud/areas/mail/address'
import { isMailTooSoon, type Mail } from '@cloud/areas/mail/mail'
import { readBody, readQuery, text } from '@cloud/http/input'
import { Refusal } from '@cloud/http/refusal'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import type { Store } from '@cloud/store/store'
import { MIN_PASSWORD_LENGTH, RESEND_COOLDOWN_SECONDS } from '@shared/cloud/sign-in'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { SECOND } from '@shared/time/durations'
import type { Context } from 'hono'
import * as z from 'zod'
import { endAuthSession, endAuthSessionsOf } from './auth-sessions'
import { sendConfirmation, sendPasswordReset } from './emails'
import { authUserOf, type Grant, grantNewSession, grantRefresh } from './grants'
import { clearPasswordAttempts, countPasswordAttempt } from './password-attempts'
import { changePassword } from './password-change'
import { hashPassword, isLongEnough, isWellKnown, MAX_PASSWORD_LENGTH, verifyPassword } from './passwords'
import { isEmailAddress, MAX_EMAIL_LENGTH } from './registration'
import { authenticate, requireUser } from './require-user'

/** Throws its own refusal, because the sign-in client knows this code. */
const emailAddress = z
  .string()
  .catch('')
  .transform((typed) => {
    // `catch` has turned a missing or non-text value into an empty text, so it meets this check
    // too instead of failing in the schema with another code.
    if (!isEmailAddress(typed)) throw new Refusal(400, 'email_address_invalid', FAILURE_SENTENCES.signInNoEmail)
    return normalizeEmail(typed)
  })

/** What the pages' sign-in client calls. It and the pages recognise these codes and texts, so they stay as they are. */
export const signInRoutes = openRouter()
  .use((c, next) => {
    // Without this header the client does not read the `code` of a refusal.
    c.header('X-Supabase-Api-Version', '2024-01-01')
    return next()
  })

  .post('/token', async (c) => {
    const type = readQuery(c, 'grant_type', z.enum(['password', 'refresh_token']))
    return c.json(await (type === 'password' ? signInWithPassword(c) : refreshSession(c)))
  })

  .get('/user', requireUser, (c) => c.json(authUserOf(c.var.user)))

  .put('/user', requireUser, async (c) => {
    const { password } = await readBody(c, { password: text(MAX_PASSWORD_LENGTH) })
    if (!isLongEnough(password)) {
      throw new Refusal(422, 'weak_password', `Password should be at least ${MIN_PASSWORD_LENGTH} characters.`)
    }
    if (isWellKnown(password)) {
      throw new Refusal(422, 'weak_password', 'Password is known to be weak and easy to guess.')
    }
    // Hashing is awaited, so it comes before the second `authenticate`. From that check until
    // `changePassword` is done nothing waits, and no reset can slip in between.
    const passwordHash = await hashPassword(password)
    // Asked again: a thief could hold the body back until the owner has reset the password.
    const { user, authSessionId } = authenticate(c.var, c.req.header('Authorization'))
    // The session of the caller is kept, so the device that changed the password stays signed in.
    changePassword(c.var.store, user, passwordHash, authSessionId)
    return c.json(authUserOf(user))
  })

  .post('/logout', requireUser, (c) => {
    const { store, user, authSessionId } = c.var
    const scope = readQuery(c, 'scope', z.enum(['local', 'others', 'global']).default('global'))
    if (scope === 'local') endAuthSession(store, authSessionId)
    else endAuthSessionsOf(store, user.id, { except: scope === 'others' ? authSessionId : undefined })
    return c.body(null, 204)
  })

  // The links of both e-mails lead to the service's own pages, whatever `redirect_to` asks for.
  .post('/recover', async (c) => {
    const { email } = await readBody(c, { email: emailAddress })
    // Asked for an unknown address as well, since `sendPasswordReset` writes to those too.
    refuseWithinCooldown(c.var.store, email, 'reset')
    sendPasswordReset(c.var.store, email)
    return c.json({})
  })

  .post('/resend', async (c) => {
    const { store } = c.var
    const { email } = await readBody(c, { email: emailAddress, type: z.enum(['signup']) })
    const user = findUserByEmail(store, email)
    // An unknown or already confirmed address gets the same empty answer as a successful resend,
    // but no e-mail.
    if (user && !user.confirmed_at) {
      refuseWithinCooldown(store, email, 'confirmation')
      sendConfirmation(store, user)
    }
    return c.json({})
  })

async function signInWithPassword(c: Context<ServiceEnv>): Promise<Grant> {
  const { email, password } = await readBody(c, { email: text(MAX_EMAIL_LENGTH), password: text(MAX_PASSWORD_LENGTH) })
  countPasswordAttempt(c.var.store, email)
  const hash = findUserByEmail(c.var.store, email)?.password_hash
  // Without an account `hash` is undefined; `verifyPassword` still derives a key then and returns
  // false.
  const isRight = await verifyPassword(password, hash)
  // Read again: the password may have been reset while it was being checked.
  const user = findUserByEmail(c.var.store, email)
  // If the hash differs from the one that was checked, the typed password was right for an old
  // state of the account and counts as wrong.
  if (!isRight || !user || user.password_hash !== hash) {
    throw new Refusal(400, 'invalid_credentials', 'Invalid login credentials')
  }
  // Cleared for an unconfirmed account too: the password was right, so its owner is not slowed
  // down while looking for the link.
  clearPasswordAttempts(c.var.store, email)
  // Comes after the password check, so only somebody who knows the password learns that the
  // account is unconfirmed.
  if (!user.confirmed_at) throw new Refusal(400, 'email_not_confirmed', 'Email not confirmed')
  return grantNewSession(c.var, user)
}

async function refreshSession(c: Context<ServiceEnv>): Promise<Grant> {
  const { refresh_token } = await readBody(c, { refresh_token: text(256) })
  const grant = grantRefresh(c.var, refresh_token)
  if (!grant) throw new Refusal(400, 'refresh_token_not_found', 'Invalid refresh token')
  return grant
}

function refuseWithinCooldown(store: Store, email: string, kind: Mail['kind']): void {
  if (isMailTooSoon(store, email, kind, RESEND_COOLDOWN_SECONDS * SECOND)) {
    throw new Refusal(429, 'over_email_send_rate_limit', 'Email rate limit exceeded')
  }
}
