/*
 * Measures the search of local recordings through the bridge of a fake shell. One database grows
 * in three steps: 1,000 hours for the questions, then up to 9,999 for the word searches and the
 * stalls, then one last hour whose extra word none of the others contains. Each step waits until
 * the search has taken in what was added, so the steps cannot change places. The searches are set
 * against plain FTS5 queries on the same index file.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import type { AskAnswer, SearchedRecordings } from '@bridge/namespaces/offline/ask-all'
import type { LocalSearchHits } from '@bridge/namespaces/offline/local-search'
import { closeDatabase, getDatabase } from '@main/database/connection'
import { writeSetting } from '@main/database/settings'
import { transaction } from '@main/database/statements'
import { startLocalSearch } from '@main/offline/local-search/start'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { setCurrentUserId } from '@main/session'
import { installShell } from '@main/shell'
import { asUserId } from '@shared/ids'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { createFakeShell } from '@shell/fake'
import { seededRandom } from '@test/fixtures/damaged-database'
import { addSyncRow } from '@test/fixtures/local-recording'
import { removeFolder } from '@test/fixtures/remove-folder'
import Sqlite from 'better-sqlite3'
import { compare, type Figure, median, time } from './figures'

/**
 * The rows are written for this user and the session is set to the same one; the two have to
 * agree.
 */
const USER = 'user'
const HOURS = 10_000
const HOURS_FOR_QUESTIONS = 1000
/**
 * With 15 words a line this makes 9,000 words an hour, or 90 million in 10,000 hours.
 */
const LINES_PER_HOUR = 600
const WORDS_PER_LINE = 15
const VOCABULARY = 20_000
/** It is said some ten times an hour, and the other in every thirtieth hour. */
const COMMON = wordOfRank(90)
const RARE = wordOfRank(19_000)

/** The real worker, database and files, behind the bridge's handlers. */
export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const shell = createFakeShell(folder)
  installShell(shell)
  const userDataDir = shell.app.getFolder('userData')
  getDatabase()
  setCurrentUserId(asUserId(USER))
  const search = startLocalSearch({ path: join(process.env.QUORVEL_BUILD_DIR ?? 'dist', 'workers/passages.worker.js') })
  const { page } = shell.openWindow()
  const count = async () => (await page.call<SearchedRecordings>('offline:ask-all:status')).local
  const find = (query: string) => page.call<LocalSearchHits>('offline:queue:search-local', query, 5)
  const ask = () =>
    page.call<AskAnswer>('offline:ask-all:search', { question: `What about the ${COMMON} and the ${RARE}?` })
  try {
    addHours(userDataDir, 0, HOURS_FOR_QUESTIONS)
    // The rows and files are there at once, but the questions may only be timed when the status
    // counts all 1,000 of them.
    while ((await count()) < HOURS_FOR_QUESTIONS) await delay(SECOND)
    const askMs: number[] = []
    // The round is also the value written, so no write repeats the one before.
    for (let round = 0; round < 15; round++) {
      // As the answer before was: every change of the database makes the recordings be looked through anew.
      writeSetting(getDatabase(), 'cpu_threads_manual', `${round}`)
      askMs.push(await time(ask))
    }

    // Stops at hour 9,998. The last one is kept back for the measurement of a new recording.
    addHours(userDataDir, HOURS_FOR_QUESTIONS, HOURS - 1)
    // Writing so many files leaves much to tidy up, which is not the search's.
    await delay(2 * SECOND)
    // Enabled only after the files are written, because addHours works without a pause and would
    // itself count as a huge stall. The histogram is in nanoseconds: a max of 37,000,000 divided
    // by 1e6 is 37 ms.
    const stalls = monitorEventLoopDelay({ resolution: 5 })
    stalls.enable()
    const buildingMs = await time(async () => {
      while ((await count()) < HOURS - 1) await delay(SECOND)
    })
    // Has to be read before the reset below, which clears the maximum.
    const stalledBuilding = stalls.max / 1e6
    // One search ahead of the measured ones, so that what only the first has to do is not in their
    // times.
    await find(COMMON)
    stalls.reset()
    const bare = new Sqlite(join(userDataDir, 'passages.db'), { readonly: true })
    const matches = bare.prepare('SELECT rowid FROM words WHERE words MATCH ?').pluck()
    // The quotes and the star make it a prefix query, which collects the row ids of all matches
    // and nothing else. Ours is the first of the two sides.
    const against = (word: string) =>
      compare(
        15,
        () => time(() => find(word)),
        () => time(() => matches.all(`"${word}"*`)),
      )
    const common = await against(COMMON)
    const rare = await against(RARE)
    // The bare queries run synchronously in this very thread, so their stalls must be wiped before
    // ours are looked for.
    stalls.reset()
    for (let round = 0; round < 10; round++) await find(COMMON)
    const stalledSearching = stalls.max / 1e6
    bare.close()

    // The made-up words all begin with "wo", so nothing is found for this one until the new hour
    // is indexed.
    addHours(userDataDir, HOURS - 1, HOURS, 'zebrafish')
    emitLocalRecordingsChanged()
    // The clock starts after the file is written and the change announced. Asking every 50 ms can
    // make the result that much too long, which is little beside a limit of 10 s.
    const newMs = await time(async () => {
      while ((await find('zebrafish')).total === 0) await delay(50)
    })
    const detail = ({ ours, baseline }: { ours: number; baseline: number }) =>
      `${ours.toFixed(1)} ms against ${baseline.toFixed(1)} ms`
    return [
      {
        name: 'a common word in 10,000 hours, against bare FTS5',
        value: common.ratio,
        unit: '×',
        atMost: 1.5,
        detail: detail(common),
      },
      { name: 'a rare word, against bare FTS5', value: rare.ratio, unit: '×', detail: detail(rare) },
      { name: 'longest stall of the main process by a search', value: stalledSearching, unit: 'ms', atMost: 50 },
      { name: 'longest stall while 9,000 hours are indexed', value: stalledBuilding, unit: 'ms', atMost: 50 },
      { name: 'indexing an hour', value: buildingMs / (HOURS - HOURS_FOR_QUESTIONS), unit: 'ms' },
      { name: 'until a new recording is found', value: newMs / SECOND, unit: 's', atMost: 10 },
      { name: 'passages for a question over 1,000 hours', value: median(askMs), unit: 'ms', atMost: 200 },
    ]
  } finally {
    // The search ends before the database closes, and the folder goes last, when nothing here
    // needs its files any more.
    await search.stop?.()
    closeDatabase()
    await removeFolder(folder)
  }
}

/** Words are as unevenly frequent as in speech: the second half as often as the first, and so on. */
function addHours(userDataDir: string, from: number, to: number, extra = ''): void {
  // The seeds of the three calls are 1, 1,001 and 10,000, so the batches differ from each other
  // but not from run to run.
  const random = seededRandom(from + 1)
  const words = Array.from({ length: VOCABULARY }, (_, rank) => wordOfRank(rank))
  // Raising 20,000 to a random power favours low ranks: 0.5 gives rank 141, so half of all words
  // come from the first 141. Rank 0 is never drawn, as the power is at least 1.
  const speakLine = () =>
    Array.from({ length: WORDS_PER_LINE }, () => words[Math.floor(VOCABULARY ** random())]).join(' ')
  const folder = join(userDataDir, 'offline-staging')
  mkdirSync(folder, { recursive: true })
  // One transaction for the whole batch spares a commit for each of thousands of rows.
  transaction(getDatabase(), () => {
    for (let hour = from; hour < to; hour++) {
      const clientStagingId = `hour-${hour}`
      // 600 lines of 6 seconds fill the hour exactly: the last runs from 3,594 to 3,600, which is
      // the duration in the row.
      const segments = Array.from({ length: LINES_PER_HOUR }, (_, index) => ({
        start: index * 6,
        end: index * 6 + 6,
        speaker: index % 2 ? 'Speaker A' : 'Speaker B',
        text: `${speakLine()} ${extra}`,
      }))
      const path = join(folder, `${clientStagingId}.json`)
      writeFileSync(path, JSON.stringify({ clientStagingId, segments }))
      addSyncRow(getDatabase(), USER, clientStagingId, { staging_json_path: path, duration_seconds: 3600 })
    }
  })
}

/**
 * Rank 90 becomes "wo02i". Three digits in base 36 reach to 46,655, so all words of the vocabulary
 * are equally long and none is the beginning of another. A prefix query therefore finds just the
 * one word.
 */
function wordOfRank(rank: number): string {
  return `wo${rank.toString(36).padStart(3, '0')}`
}
