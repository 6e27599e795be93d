/** To whom a recording may be going, while an address is typed. */

import { useAuthStore } from '@renderer/lib/account/auth-store'
import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { ShareSuggestion } from '@shared/cloud/sharing'
import { foldAccents } from '@shared/text/fold'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'

/** Invalidate it when people or their addresses change. */
export const SHARE_SUGGESTIONS_QUERY_KEY = ['sharing', 'suggestions']

const SHOWN_SUGGESTIONS = 6

function getShareSuggestions(): Promise<{ success: boolean; suggestions: ShareSuggestion[] }> {
  return readJsonWithLimit(apiPath`/sharing/suggestions`)
}

export function useShareSuggestions(enabled: boolean): ShareSuggestion[] {
  // The id is part of the query key, so one account is not shown the people cached for another.
  // While it is null the query stays off, whatever `enabled` says.
  const userId = useAuthStore((state) => state.user?.id ?? null)
  const { data = [] } = useQuery({
    queryKey: [...SHARE_SUGGESTIONS_QUERY_KEY, userId],
    queryFn: readSuggestions,
    enabled: enabled && userId !== null,
    staleTime: 5 * MINUTE,
    refetchOnWindowFocus: false,
    retry: false,
  })
  return data
}

/**
 * A failure becomes an empty list, so an address can still be typed without help. To React Query
 * that is a success, kept fresh for five minutes like any other answer.
 */
async function readSuggestions(): Promise<ShareSuggestion[]> {
  try {
    return (await getShareSuggestions()).suggestions
  } catch (error) {
    console.warn('[Share] suggestions unavailable:', error)
    return []
  }
}

export function filterShareSuggestions(
  all: readonly ShareSuggestion[],
  typed: string,
  exclude: readonly string[],
): ShareSuggestion[] {
  // Lower case on both sides, so an address already chosen is left out however it was typed.
  const taken = new Set(exclude.map((email) => email.toLowerCase()))
  // Blank input leaves an empty query, which every text contains, so the first six people who are
  // not excluded are offered.
  const query = foldAccents(typed.trim())
  return all
    .filter(({ email }) => !taken.has(email.toLowerCase()))
    .filter(({ email, name }) => email.toLowerCase().includes(query) || foldAccents(name ?? '').includes(query))
    .slice(0, SHOWN_SUGGESTIONS)
}

/**
 * The order matters, largest first, because the first unit that fits is taken. Months count 30
 * days and years 365, so 364 days are 12 months.
 */
const UNITS = [
  { unit: 'year', ms: 365 * DAY },
  { unit: 'month', ms: 30 * DAY },
  { unit: 'day', ms: DAY },
  { unit: 'hour', ms: HOUR },
  { unit: 'minute', ms: MINUTE },
] as const

/** Such as "3 days ago"; empty for what is no time. */
export function sharedAgo(iso: string, locale: string, now = Date.now()): string {
  // Rounds to whole minutes, and a time in the future counts as now. 90 minutes become 1 hour,
  // because the division below rounds down; 20 seconds become 0 minutes.
  const elapsed = Math.max(0, Math.round((now - Date.parse(iso)) / MINUTE)) * MINUTE
  const { unit, ms } = UNITS.find(({ ms }) => elapsed >= ms) ?? { unit: 'minute', ms: MINUTE }
  // For text that is no date, Date.parse gives NaN. It passes through Math.max, matches no unit,
  // and makes `format` throw, which ends in the empty text.
  try {
    return new Intl.RelativeTimeFormat(locale, { style: 'short', numeric: 'auto' }).format(
      -Math.floor(elapsed / ms),
      unit,
    )
  } catch {
    return ''
  }
}
