import { deleteUser, findUserByEmail, insertUser, MAX_NAME_LENGTH, type User } from '@cloud/areas/account/users'
import { normalizeEmail } from '@cloud/areas/mail/address'
import { deleteMailTo } from '@cloud/areas/mail/mail'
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

export function nameProblem(name: string): string | undefined {
  return name.length > MAX_NAME_LENGTH ? `Use at most ${MAX_NAME_LENGTH} characters.` : undefined
}

export function emailProblem(typed: string): string | undefined {
  const email = normalizeEmail(typed)
  const isAddress = email.length <= MAX_EMAIL_LENGTH && isEmail(email)
  return isAddress ? undefined : 'Enter an address like name@example.com.'
}

export function passwordProblem(password: string): string | undefined {
  if (!isLongEnough(password)) return `This one is too short. Use ${MIN_PASSWORD_LENGTH} characters or more.`
  if (isWellKnown(password)) return 'Many people use this one, so it is guessed first. Choose another.'
  return password.length > MAX_PASSWORD_LENGTH ? `Use at most ${MAX_PASSWORD_LENGTH} characters.` : undefined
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
  const passwordHash = await hashPassword(password)
  return store.transaction(() => {
    const earlier = findUserByEmail(store, email)
    if (earlier?.confirmed_at) return undefined
    // Nobody was ever signed in to an unconfirmed account, so it holds nothing and must not block its address.
    if (earlier) deleteUser(store, earlier.id)

    const user = insertUser(store, { email, name, provider: 'email', passwordHash, isConfirmed })
    if (isConfirmed) deleteMailTo(store, user.email)
    else sendConfirmation(store, user)
    return user
  })
}
