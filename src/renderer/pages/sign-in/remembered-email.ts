import { localStore } from '@renderer/lib/local-store'

const REMEMBER_EMAIL_KEY = 'quorvel-remember-email'
/** An earlier version kept a password under this key. */
const LEGACY_KEY = 'quorvel-remember-me'

export function readRememberedEmail(): string {
  return localStore.read(REMEMBER_EMAIL_KEY) ?? ''
}

export function saveRememberedEmail(email: string, rememberMe: boolean): void {
  if (rememberMe && email) localStore.write(REMEMBER_EMAIL_KEY, email)
  else localStore.remove(REMEMBER_EMAIL_KEY)
  localStore.remove(LEGACY_KEY)
}
