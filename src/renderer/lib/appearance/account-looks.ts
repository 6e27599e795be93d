/*
 * Reads and saves the looks that an account keeps among its preferences. Reading goes through a
 * cached query and parseLooks; saving first reads the preferences afresh, because the mode has to
 * travel back with the looks.
 */
import { getUserPreferences, updateUserPreferences } from '@renderer/lib/preferences/requests'
import { APPEARANCE_MODES } from '@shared/cloud/preferences'
import { errorCode } from '@shared/errors'
import { MINUTE } from '@shared/time/durations'
import { queryOptions } from '@tanstack/react-query'
import { type Looks, parseLooks } from './looks'

const APPEARANCE_QUERY_KEY = 'appearance'

/**
 * The user id is part of the key, so one account's cached looks are not shown to another. Without
 * a user the query does not run.
 */
export function accountLooksQuery(userId: string | null) {
  return queryOptions({
    queryKey: [APPEARANCE_QUERY_KEY, userId],
    queryFn: getAccountLooks,
    enabled: userId !== null,
    staleTime: 5 * MINUTE,
    refetchOnWindowFocus: false,
    retry: 1,
  })
}

async function getAccountLooks(): Promise<Looks | null> {
  return parseLooks((await getUserPreferences()).appearance)
}

/** The service replaces the whole value, so the mode, which only the account's other apps use, is sent back as it was. */
export async function saveAccountLooks(looks: Looks): Promise<Looks> {
  const { appearance } = await getUserPreferences()
  // A missing or unknown mode is sent as 'system'.
  const mode = APPEARANCE_MODES.find((known) => known === appearance?.mode) ?? 'system'
  try {
    await updateUserPreferences({ appearance: { mode, ...looks } })
  } catch (error) {
    // Only this code gets a new message, with the first error kept as its cause; others pass
    // through unchanged.
    if (errorCode(error) !== 'NOT_CONFIRMED') throw error
    throw new Error('The server did not confirm the appearance', { cause: error })
  }
  return looks
}
