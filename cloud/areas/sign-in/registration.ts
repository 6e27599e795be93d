/*
 * Holds the rules for a new account's name, address and password, and creates the account. The
 * problem functions return a sentence for the person or undefined, so a form can collect them and
 * ask `hasProblems` whether to go on. `register` does not repeat those checks: its callers must
 * have made them before.
 */
import { deleteUser, findUserByEmail, insertUser, MAX_NAME_LENGTH, type User } from '@cloud/areas/account/users'
import { normalizeEmail } from '@cloud/areas/mail/address'
import { deleteSignInMail } from '@cloud/areas/mail/mail'
import type { PageText } from '@cloud/pages/words'
import type { Store } from '@cloud/store/store'
import { MIN_PASSWORD_LENGTH } from '@shared/cloud/sign-in'
import { isEmail } from '@shared/text/email'
import { sendConfirmation } from './emails'
import { hashPassword, isLongEnough, isWellKnown, MAX_PASSWORD_LENGTH } from './passwords'

export const MAX_EMAIL_LENGTH = 254

export interface Registration {
  name: string
  email: string
  password: string
}

/** What is wrong with each field, in words for the person. */
export type Problems = Partial<Record<keyof Registration, string>>

export function nameProblem(name: string, t: PageText): string | undefined {
  return name.length > MAX_NAME_LENGTH ? t('problemTooLong', { count: MAX_NAME_LENGTH }) : undefined
}

export function isEmailAddress(typed: string): boolean {
  // The length is measured on the normalised address, the form in which it is compared.
  const email = normalizeEmail(typed)
  return email.length <= MAX_EMAIL_LENGTH && isEmail(email)
}

export function emailProblem(typed: string, t: PageText): string | undefined {
  return isEmailAddress(typed) ? undefined : t('problemEmail')
}

/**
 * Reports one problem at a time, and the order decides which: "ab" repeated a thousand times is
 * called well known, not too long.
 */
export function passwordProblem(password: string, t: PageText): string | undefined {
  if (!isLongEnough(password)) return t('problemPasswordShort', { count: MIN_PASSWORD_LENGTH })
  if (isWellKnown(password)) return t('problemPasswordKnown')
  return password.length > MAX_PASSWORD_LENGTH ? t('problemTooLong', { count: MAX_PASSWORD_LENGTH }) : undefined
}

export function hasProblems(problems: Problems): boolean {
  return Object.values(problems).some(Boolean)
}

/** Creates an account; an unconfirmed one gets its e-mail. Returns undefined when the address is taken. */
export async function register(
  store: Store,
  { name, email, password }: Registration,
  { isConfirmed }: { isConfirmed: boolean },
): Promise<User | undefined> {
  // Hashing has to be awaited, while the transaction below runs in one go. Done first, it leaves
  // no gap between looking the address up and inserting the user, so two sign-ups sent together
  // cannot both find it free.
  const passwordHash = await hashPassword(password)
  return store.transaction(() => {
    const earlier = findUserByEmail(store, email)
    if (earlier?.confirmed_at) return undefined
    // Nobody was ever signed in to an unconfirmed account, so it holds nothing and must not block its address.
    if (earlier) deleteUser(store, earlier.id)

    const user = insertUser(store, { email, name, provider: 'email', passwordHash, isConfirmed })
    // An earlier unconfirmed try may have left its e-mail behind, which a confirmed account no
    // longer needs.
    if (isConfirmed) deleteSignInMail(store, user.email)
    else sendConfirmation(store, user)
    return user
  })
}
