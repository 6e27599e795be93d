import { syncAIConsentToServer } from '@renderer/lib/consent/report'
import { authFailureMessage } from '@renderer/lib/errors/auth-failure'
import { getT } from '@renderer/lib/i18n'
import { queryClient } from '@renderer/lib/query-client'
import { reportSignUpAttribution } from '@renderer/lib/reports/attribution'
import { reportDesktopSessionStarted } from '@renderer/lib/reports/session-started'
import { flushSigninCallbackFailures } from '@renderer/lib/reports/signin-failures'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { followStoredSession } from '@renderer/lib/session/follow-session'
import { signInWithEmail, signOut } from '@renderer/lib/session/sign-in'
import { onSessionChanged } from '@renderer/lib/session/stored-session'
import type { UserProfile } from '@shared/cloud/account'
import type { BrowserSignInMethod } from '@shared/cloud/sign-in'
import type { User } from '@supabase/auth-js'
import { useEffect } from 'react'
import { create } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { clearOAuthAttempt, startOAuthAttempt } from './browser-sign-in'
import { profileQuery, seedProfile } from './profile'
import { accountWords } from './words'

interface AuthState {
  /** Set only once the main process knows the user too. */
  user: User | null
  /** After a page load, the copy on this computer until the service responds. */
  userProfile: UserProfile | null
  /** A sign-in or sign-out is running. */
  isLoading: boolean
  /** The stored session has been read. That never waits for the network. */
  isInitialized: boolean
  /** The last failure, in words for the sign-in page. */
  error: string | null
  /** The session ended because the service refused it, not because the person asked. */
  wasRefused: boolean
  /** What the person is doing in the browser. */
  oauthPending: BrowserSignInMethod | null
  /** Await this before reading the user; all callers share the one first read. */
  initialize(): Promise<void>
  signIn(email: string, password: string): Promise<void>
  signInWithSSO(provider: BrowserSignInMethod): Promise<void>
  cancelSSO(): void
  /** Callers run `performSignOutCleanup` first. Never rejects. */
  signOut(): Promise<void>
  fetchProfile(): Promise<void>
  clearError(): void
}

let initializing: Promise<void> | null = null

export const useAuthStore = create<AuthState>((set, get) => ({
  user: null,
  userProfile: null,
  isLoading: false,
  isInitialized: false,
  error: null,
  wasRefused: false,
  oauthPending: null,

  initialize() {
    initializing ??= startFollowing()
    return initializing
  },

  async signIn(email, password) {
    set({ isLoading: true, error: null })
    try {
      await signInWithEmail(email, password)
      await followStoredSession(showUser)
    } catch (error) {
      set({ error: authFailureMessage(error, getT(accountWords).t('signInFailed')) })
      throw error
    } finally {
      set({ isLoading: false })
    }
  },

  signInWithSSO(provider) {
    set({ isLoading: true, error: null, oauthPending: provider })
    return startOAuthAttempt(provider)
  },

  cancelSSO() {
    clearOAuthAttempt()
    set({ isLoading: false, oauthPending: null })
  },

  async signOut() {
    set({ isLoading: true, error: null })
    await pushCurrentUserToMain(null)
    try {
      await signOut()
    } catch (error) {
      console.error('[Session] sign-out failed:', error)
      set({ error: getT(accountWords).t('mtgAuthSignOutFailed') })
    }
    // After a failure this names the user to the main process again.
    await followStoredSession(showUser)
    set({ isLoading: false })
  },

  async fetchProfile() {
    const userId = get().user?.id
    const profile = await queryClient.fetchQuery({ ...profileQuery, staleTime: 0, retry: false }).then(
      (reply) => reply.profile,
      (error) => {
        console.warn('[Session] Failed to fetch user profile:', error)
        return null
      },
    )
    if (get().user?.id !== userId) return
    set({ userProfile: profile })
    if (profile) void reportSignUpAttribution(profile)
  },

  clearError: () => set({ error: null }),
}))

export function useAuth() {
  return useAuthStore(
    useShallow(({ user, isLoading, isInitialized }) => ({
      user,
      isAuthenticated: user !== null,
      isLoading,
      isInitialized,
    })),
  )
}

export function useInitializeAuth(): void {
  useEffect(() => void useAuthStore.getState().initialize(), [])
}

async function startFollowing(): Promise<void> {
  onSessionChanged((change) => {
    useAuthStore.setState({ wasRefused: change === 'refused' })
    void followStoredSession(showUser)
  })
  window.addEventListener('oauth-error', ({ detail }) => {
    useAuthStore.setState({ error: detail.message, isLoading: false, oauthPending: null })
  })
  await followStoredSession(showUser)
  useAuthStore.setState({ isInitialized: true })
}

function showUser(user: User | null): void {
  const previous = useAuthStore.getState()
  if (user?.id === previous.user?.id) return
  useAuthStore.setState({ user, userProfile: null })
  if (!user) return

  if (previous.oauthPending) previous.cancelSSO()
  previous.clearError()
  void restoreProfile(user.id)
  void previous.fetchProfile()
  void reportDesktopSessionStarted(user.id)
  void syncAIConsentToServer(user.id)
  flushSigninCallbackFailures()
}

async function restoreProfile(userId: string): Promise<void> {
  const userProfile = await seedProfile(userId)
  if (userProfile && useAuthStore.getState().user?.id === userId) useAuthStore.setState({ userProfile })
}
