/*
 * Answers the page's searches and questions over local recordings by passing each one, with the
 * user's id, to a single shared process. Change events and a change of user only ask that process
 * to refresh soon, so requests and refreshes meet there. A failed count or question is first
 * stored as a system event and then thrown on to the reply wrapper.
 */
import type { AskAnswer, SearchedRecordings } from '@bridge/namespaces/offline/ask-all'
import { offlineAskAll } from '@bridge/namespaces/offline/ask-all'
import { type LocalSearchHits, localSearch } from '@bridge/namespaces/offline/local-search'
import { askRequest } from '@bridge/schemas/ask-all'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { recordSystemEvent } from '@main/database/system-events'
import { combineStops, type Service } from '@main/lifecycle'
import {
  onCloudRecordingDeleted,
  onLocalRecordingsChanged,
  onStagingFileWritten,
} from '@main/offline/recordings/changes'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { onUserChanged } from '@main/session'
import { createLogger } from '@node/log'
import type { WorkerOptions } from '@node/processes/worker'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { SECOND } from '@shared/time/durations'
import * as z from 'zod'
import { PassagesProcess } from './passages-process'

/** The first window loads before this competes with it for the disk. */
const START_DELAY_MS = 10 * SECOND
/**
 * Much shorter than the start delay, because by now a user may be waiting to find what was just
 * said.
 */
const CHANGE_DELAY_MS = 0.5 * SECOND

const log = createLogger('LocalAsk')

/** Search and questions over what is said on this computer. */
export function startLocalSearch(options?: WorkerOptions): Service {
  const passages = new PassagesProcess(options)
  // Takes no arguments, so the process is told that something changed but not which recording.
  const follow = () => passages.refreshSoon(CHANGE_DELAY_MS)
  const stop = combineStops(
    serve(localSearch, {
      searchLocal: {
        args: [z.string().catch(''), z.number().optional().catch(undefined)],
        run: okReply(
          forUser((_db, userId, query, limit) => passages.run<LocalSearchHits>({ do: 'search', userId, query, limit })),
          'QUERY_FAILED',
        ),
      },
    }),
    serve(offlineAskAll, {
      status: okReply(
        forUser((db, userId) =>
          passages.run<SearchedRecordings>({ do: 'count', userId }).catch(recordFailure(db, userId, 'status')),
        ),
        'QUERY_FAILED',
      ),
      search: {
        args: [askRequest.catch({ question: '' })],
        run: okReply(
          forUser((db, userId, asked) =>
            passages.run<AskAnswer>({ do: 'ask', userId, asked }).catch(recordFailure(db, userId, 'search')),
          ),
          'QUERY_FAILED',
        ),
      },
    }),
    onLocalRecordingsChanged(follow),
    onStagingFileWritten(follow),
    onCloudRecordingDeleted(follow),
    // Whoever is signed in is known only once the first window loads.
    onUserChanged(() => passages.refreshSoon(START_DELAY_MS)),
  )
  return {
    afterStartUp: () => passages.refreshSoon(START_DELAY_MS),
    stop() {
      // Handlers and listeners go first, so that no request or change reaches a process that is
      // already stopping.
      stop()
      return passages.stop()
    },
  }
}

/** The page only says that it could not search, so the reason is kept with the other diagnostic events. */
const recordFailure = (db: Db, userId: UserId, channel: 'status' | 'search') => (error: unknown) => {
  const payload = { channel, error: errorMessage(error) }
  // The write has its own catch, because an error of the database would otherwise replace the one
  // that made the search fail.
  try {
    recordSystemEvent(db, {
      prefix: 'ask',
      eventType: 'local_ask.failed',
      source: 'local_ask',
      severity: 'warning',
      payload,
      userId,
    })
  } catch (writeError) {
    log.warn('the failure was not recorded:', errorMessage(writeError))
  }
  // Without this the catch would turn the failure into a successful reply with no value.
  throw error
}
