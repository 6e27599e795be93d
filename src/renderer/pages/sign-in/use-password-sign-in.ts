import { useAuthStore } from '@renderer/lib/account/auth-store'
import { detectSupabaseAuth } from '@renderer/lib/errors/classify'
import { localStore } from '@renderer/lib/local-store'
import { isEmailNotConfirmedError } from '@renderer/lib/session/auth-service'
import { REMEMBER_EMAIL_KEY } from '@renderer/lib/session/sign-in'
import { errorMessage } from '@shared/errors'
import { useState } from 'react'

interface Credentials {
  email: string
  password: string
  rememberMe: boolean
}

/** The refusals that have a place of their own on the page. Every other failure is the store's `error`. */
type Refusal = 'wrong-credentials' | 'unconfirmed'

export type PasswordSignIn = ReturnType<typeof usePasswordSignIn>

/** What was typed outlives the form, which gives way to the other views of the page. */
export function usePasswordSignIn() {
  const { signIn, clearError } = useAuthStore.getState()
  const [refusal, setRefusal] = useState<Refusal | null>(null)
  const [credentials, setCredentials] = useState<Credentials>(() => {
    const email = readRememberedEmail()
    return { email, password: '', rememberMe: email !== '' }
  })

  function change(fields: Partial<Credentials>): void {
    setCredentials((typed) => ({ ...typed, ...fields }))
    setRefusal(null)
  }

  /** After a success the route's guard leads on. */
  async function attemptSignIn(): Promise<void> {
    saveRememberedEmail(credentials.email, credentials.rememberMe)
    try {
      await signIn(credentials.email.trim(), credentials.password)
    } catch (error) {
      const refused = refusalOf(error)
      if (refused) clearError()
      setRefusal(refused)
    }
  }

  return { credentials, refusal, change, attemptSignIn, clearRefusal: () => setRefusal(null) }
}

function refusalOf(error: unknown): Refusal | null {
  if (isEmailNotConfirmedError(error)) return 'unconfirmed'
  return detectSupabaseAuth(errorMessage(error)) === 'wrongCredentials' ? 'wrong-credentials' : null
}

/** An earlier version kept a password under this key. */
const LEGACY_KEY = 'quorvel-remember-me'

function readRememberedEmail(): string {
  return localStore.read(REMEMBER_EMAIL_KEY) ?? ''
}

function saveRememberedEmail(email: string, rememberMe: boolean): void {
  if (rememberMe && email) localStore.write(REMEMBER_EMAIL_KEY, email)
  else localStore.remove(REMEMBER_EMAIL_KEY)
  localStore.remove(LEGACY_KEY)
}
