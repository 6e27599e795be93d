/*
 * Answers with the counts of one person's library and of their recent recordings, gathered from
 * the store anew for each request.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { countTrashedSessions } from '@cloud/areas/sessions/work-sessions'
import { listFilingSuggestions } from '@cloud/areas/suggestions/inbox'
import { countFinishedTranscripts, countSharedTranscripts } from '@cloud/areas/transcripts/transcripts'
import { readCount } from '@cloud/http/input'
import type { Store } from '@cloud/store/store'
import type { UserStats } from '@shared/cloud/account'
import { DAY } from '@shared/time/durations'

/**
 * Without a `days` value the recent part covers a week.
 */
export const statsRoutes = userRouter().get('/user/stats', (c) =>
  c.json(getUserStats(c.var.store, c.var.user.id, readCount(c, 'days') ?? 7)),
)

function getUserStats(store: Store, userId: string, days: number): UserStats {
  // The negative offset gives a moment in the past: 7 days reach back 168 hours from now, not to a
  // midnight.
  const { total, meetings, recent, recentSeconds } = countFinishedTranscripts(store, userId, store.timeIn(-days * DAY))
  return {
    library: {
      all: total,
      meetings,
      uploadsAndLinks: total - meetings,
      sharedWithMe: countSharedTranscripts(store, userId),
      suggestionsWaiting: listFilingSuggestions(store, userId).length,
      trash: countTrashedSessions(store, userId),
    },
    recent: { days, recordings: recent, durationSeconds: recentSeconds },
  }
}
