/** The process that cuts and searches what is said on this computer, so that the application never waits for it. */
import { join } from 'node:path'
import { JobLoop } from '@main/job-loop'
import { refreshLocalAskIndex } from '@main/offline/local-ask/local-ask-index'
import { countSources, deletePassageStore, openPassageStore } from '@main/offline/local-ask/passage-store'
import { searchLocalAsk } from '@main/offline/local-ask/search-passages'
import { createLogger } from '@node/log'
import { serveParent } from '@node/processes/worker-side'
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import { followTimeZone } from '@node/time-zone'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import Sqlite from 'better-sqlite3'
import { DATABASE_VARIABLE, type PassagesWork, passagesWorker, TRANSCRIPTS_VARIABLE } from './passages-protocol'
import { searchLocalRecordings } from './search'

const log = createLogger('LocalAsk')

/** While somebody types. What has changed just now may miss from the first results, and the page then asks again. */
const SEARCH_WAITS_MS = 200
/** After a first start with thousands of recordings, the newest of them have to do. */
const QUESTION_WAITS_MS = 10 * SECOND

const libraryPath = process.env[DATABASE_VARIABLE] ?? ''
const folder = process.env[TRANSCRIPTS_VARIABLE] ?? ''
const storePath = join(libraryPath, '../passages.db')

const library = new Sqlite(libraryPath, { readonly: true, fileMustExist: true })
let store = openPassageStore(storePath)
let refreshingFor: UserId | null = null
let current = ''

const refreshing = new JobLoop('[LocalAsk] reading the recordings', async (signal) => {
  const state = stateOf(refreshingFor)
  if (refreshingFor) await refreshLocalAskIndex(store, refreshingFor, { library, folder, signal })
  current = state
})

serveParent(passagesWorker, async ({ id, work }, post) => {
  try {
    post({ id, result: await run(work) })
  } catch (error) {
    log.warn(`${work.do} failed:`, errorMessage(error))
    if (isCorruptDatabaseError(error)) startAnew()
    post({ id, result: null, error: errorMessage(error) })
  }
})

async function run(work: PassagesWork): Promise<unknown> {
  const { userId } = work
  switch (work.do) {
    case 'refresh':
      return refresh(userId)
    case 'search': {
      const isBehind = !(await refresh(userId, SEARCH_WAITS_MS))
      return { ...searchLocalRecordings(store, userId, work.query, work.limit), isBehind }
    }
    case 'count':
      await refresh(userId, QUESTION_WAITS_MS)
      return countSources(store, userId)
    case 'ask':
      await refresh(userId, QUESTION_WAITS_MS)
      // For questions about yesterday.
      followTimeZone()
      return searchLocalAsk(store, library, userId, work.asked)
  }
}

/** Returns whether everything was read in time. */
async function refresh(userId: UserId, atMost?: Milliseconds): Promise<boolean> {
  if (current === stateOf(userId)) return true
  refreshingFor = userId
  const done = refreshing.runNow().then(() => true)
  return atMost === undefined ? done : Promise.race([done, delay(atMost).then(() => false)])
}

/** Another one as soon as the application has written anything. */
function stateOf(userId: UserId | null): string {
  return `${userId} ${library.pragma('data_version', { simple: true })}`
}

function startAnew(): void {
  store.close()
  deletePassageStore(storePath)
  store = openPassageStore(storePath)
  current = ''
}
