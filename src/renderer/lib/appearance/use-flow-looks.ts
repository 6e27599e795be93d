import { useAuthStore } from '@renderer/lib/account/auth-store'
import { onChangedElsewhere } from '@renderer/lib/local-store'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import { accountLooksQuery } from './account-looks'
import { applyLook } from './apply-look'
import { areSameLooks, DEFAULT_LOOKS, type Look, type Looks, lookFor } from './looks'
import { readLastUserId, readStoredLooks, storedLooksKey, writeLastUserId, writeStoredLooks } from './stored-looks'
import { useThemeStore } from './theme-store'

/** Marks the theme and puts on the last user's look. The entry calls it before anything is drawn. */
export function paintStoredAppearance(): void {
  useThemeStore.getState().initialize()
  const looks = readStoredLooks(readLastUserId()) ?? DEFAULT_LOOKS
  applyLook(lookFor(looks, useThemeStore.getState().resolvedTheme))
}

/** The pair in force: the account's, else this computer's copy of it, else the defaults. */
export function useLooks(): Looks {
  const userId = useAuthStore(({ user }) => user?.id ?? null)
  const isSessionKnown = useAuthStore(({ isInitialized }) => isInitialized)
  const { data: accountLooks } = useQuery(accountLooksQuery(userId))
  const storedLooks = useMemo(
    () => readStoredLooks(userId ?? (isSessionKnown ? null : readLastUserId())),
    [userId, isSessionKnown],
  )
  return accountLooks ?? storedLooks ?? DEFAULT_LOOKS
}

/** Keeps this computer's copy in step with the account, and this window with a look picked in another. */
function useStoredCopy(): void {
  const queries = useQueryClient()
  const userId = useAuthStore(({ user }) => user?.id ?? null)
  const isSessionKnown = useAuthStore(({ isInitialized }) => isInitialized)
  const { data: accountLooks } = useQuery(accountLooksQuery(userId))

  useEffect(() => {
    if (isSessionKnown) writeLastUserId(userId)
  }, [userId, isSessionKnown])

  useEffect(() => {
    if (userId && accountLooks && !areSameLooks(accountLooks, readStoredLooks(userId)))
      writeStoredLooks(userId, accountLooks)
  }, [userId, accountLooks])

  useEffect(() => {
    if (!userId) return
    return onChangedElsewhere(storedLooksKey(userId), () => {
      const picked = readStoredLooks(userId)
      if (picked) queries.setQueryData(accountLooksQuery(userId).queryKey, picked)
    })
  }, [userId, queries])
}

/** Keeps the window in the user's look for as long as it is mounted. Mounted once, by the frame. */
export function useFlowLooks(): { look: Look; looks: Looks } {
  const looks = useLooks()
  const theme = useThemeStore(({ resolvedTheme }) => resolvedTheme)
  const look = lookFor(looks, theme)
  const hasPainted = useRef(false)
  useStoredCopy()

  useLayoutEffect(() => {
    applyLook(look, hasPainted.current)
    hasPainted.current = true
  }, [look])

  useLayoutEffect(
    () => () => {
      hasPainted.current = false
      applyLook(null)
    },
    [],
  )

  return { look, looks }
}
