/*
 * Times the desktop app's database: creating it, listing from it, searching it, and rebuilding it
 * after damage. The first two use files of their own. The search and the salvage share one large
 * library, which `createLibrary` fills with text from a fixed seed. `measureSalvage` has to come
 * last, since it closes that library and overwrites some of its pages.
 */
import { mkdtempSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import {
  getCachedTranscripts,
  upsertAndPruneTranscripts,
  upsertTranscriptDetail,
} from '@main/database/cache/cached-transcripts'
import { searchTranscripts } from '@main/database/cache/transcript-search'
import { openAndMigrate } from '@main/database/open'
import { recoverCorruptDatabase } from '@main/database/recovery/rebuild'
import { type Db, transaction } from '@main/database/statements'
import { asUserId } from '@shared/ids'
import { MINUTE, SECOND } from '@shared/time/durations'
import { leafPagesOf, overwritePages, seededRandom } from '@test/fixtures/damaged-database'
import { removeFolder } from '@test/fixtures/remove-folder'
import { compare, type Figure, median, time } from './figures'

const USER = asUserId('user')
const TRANSCRIPTS = 10_000
const WORDS_PER_HOUR = 9_000
const VOCABULARY = 20_000
const MEGABYTE = 1024 * 1024

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    const figures = [await measureFirstStart(folder), await measureList(join(folder, 'list.db'))]
    const db = createLibrary(join(folder, 'quorvel.db'))
    figures.push(...(await measureSearch(db)))
    return [...figures, ...(await measureSalvage(db))]
  } finally {
    await removeFolder(folder)
  }
}

async function measureFirstStart(folder: string): Promise<Figure> {
  // Each round has a file name of its own, since a second opening would find the tables already
  // made.
  const value = await medianOf(5, (round) => openAndMigrate(join(folder, `first-${round}.db`)).close())
  return { name: 'creating and migrating a new database', value, unit: 'ms' }
}

async function measureList(path: string): Promise<Figure> {
  const db = openAndMigrate(path)
  upsertAndPruneTranscripts(db, USER, listOf(100_000))
  const value = await medianOf(21, () => getCachedTranscripts(db, USER, 200))
  db.close()
  return { name: 'the first 200 rows of 100,000', value, unit: 'ms', atMost: 5 }
}

async function measureSearch(db: Db): Promise<Figure[]> {
  // The yardstick for the app's search: the same kind of match, snippet and ranking in one plain
  // statement, prepared once so that its parsing is not timed.
  const bare = db.prepare(`
    SELECT transcript_id, title, snippet(transcripts_fts, 2, '<mark>', '</mark>', '...', 10), rank
    FROM transcripts_fts WHERE transcripts_fts MATCH ? ORDER BY rank LIMIT 50`)
  const search = (word: string) =>
    compare(
      9,
      () => time(() => searchTranscripts(db, USER, word)),
      () => time(() => bare.all(word)),
    )
  // Without the title and the snippet, this shows how much of the bare query goes into the ranking
  // alone.
  const ranking = db.prepare('SELECT rowid FROM transcripts_fts WHERE transcripts_fts MATCH ? ORDER BY rank LIMIT 50')
  const common = await search(wordOfRank(10))
  const commonest = await search(wordOfRank(1))
  const rankingMs = Math.round(await medianOf(5, () => ranking.all(wordOfRank(1))))
  return [
    { name: 'search in 10,000 hours, against bare FTS5', value: common.ratio, unit: '×', atMost: 1.5 },
    {
      name: 'search for a common word',
      value: common.ours,
      unit: 'ms',
      atMost: 50,
      detail: 'the tenth commonest, said 87 times an hour',
    },
    {
      name: 'search for the commonest word',
      value: commonest.ours,
      unit: 'ms',
      detail: `said 630 times an hour; bare FTS5 takes ${Math.round(commonest.baseline)} ms, ${rankingMs} of them for the ranking`,
    },
  ]
}

async function measureSalvage(library: Db): Promise<Figure[]> {
  const dbPath = library.name
  // Takes the leaf pages at positions 250, 750, 1250 and so on, so the damage is spread over the
  // table. They are looked up while the database is still open, and overwritten once it is closed.
  const damage = leafPagesOf(library, 'cached_transcript_details').filter((_, index) => index % 500 === 250)
  library.close()
  overwritePages(dbPath, damage)
  const size = `${Math.round(statSync(dbPath).size / MEGABYTE)} MB`

  const memoryBefore = process.memoryUsage.rss()
  const start = performance.now()
  let reportedAt = start
  let longestSilence = 0
  let peakMemory = memoryBefore
  // The salvage runs without giving way to timers, so its own reports are the only moments to take
  // a reading. Reports after 1 and 3 seconds and an end after 7 give silences of 1, 2 and 4, of
  // which 4 is kept. A memory peak between two reports goes unseen.
  const onProgress = () => {
    longestSilence = Math.max(longestSilence, performance.now() - reportedAt)
    reportedAt = performance.now()
    peakMemory = Math.max(peakMemory, process.memoryUsage.rss())
  }
  const { db, notice } = recoverCorruptDatabase({ dbPath, cause: 'bench', openAndMigrate, onProgress })
  // Counts the stretch after the last report as a silence too, and sets `reportedAt` to the end,
  // from which the total time is taken.
  onProgress()
  db.close()
  const details = notice.tables.find(({ table }) => table === 'cached_transcript_details')?.copied
  const detail = `${details} transcripts saved around ${damage.length} bad pages, and indexed`
  return [
    { name: `salvage of ${size}`, value: (reportedAt - start) / SECOND, unit: 's', detail },
    { name: 'longest time without progress', value: longestSilence / SECOND, unit: 's', atMost: 5 },
    { name: 'memory that the salvage adds', value: (peakMemory - memoryBefore) / MEGABYTE, unit: 'MB', atMost: 200 },
  ]
}

/** Words are as unevenly frequent as in speech: the second half as often as the first, and so on. */
function createLibrary(path: string): Db {
  const db = openAndMigrate(path)
  const random = seededRandom(1)
  const words = Array.from({ length: VOCABULARY }, (_, rank) => wordOfRank(rank))
  // Rank r is drawn with a chance of ln((r + 1) / r) / ln(20,000). For rank 1 that is 0.07, or 630
  // times in 9,000 words, and for rank 10 it is 0.0096, or 87 times. These are the numbers in the
  // search figures.
  const speakAnHour = () =>
    Array.from({ length: WORDS_PER_HOUR }, () => words[Math.floor(VOCABULARY ** random())]).join(' ')
  const list = listOf(TRANSCRIPTS)
  upsertAndPruneTranscripts(db, USER, list)
  while (list.length > 0) {
    // `splice` empties the list as it goes, which ends the loop after 50 batches. One transaction
    // for 200 transcripts saves a commit for each of them.
    transaction(db, () => {
      for (const { id } of list.splice(0, 200)) upsertTranscriptDetail(db, USER, id, { text: speakAnHour() })
    })
  }
  return db
}

function wordOfRank(rank: number): string {
  // In base 36, rank 10 is `woa` and rank 36 is `wo10`. Letters and digits alone need no quoting
  // in an FTS5 query.
  return `wo${rank.toString(36)}`
}

function listOf(count: number) {
  // The times lie a minute apart, so no two rows tie when sorted by date.
  return Array.from({ length: count }, (_, index) => ({
    id: `transcript-${index}`,
    mediaId: `media-${index}`,
    fileName: `Meeting ${index}`,
    createdAt: new Date(index * MINUTE).toISOString(),
    summaryMarkdown: 'What was said, in a few lines. '.repeat(16),
  }))
}

async function medianOf(rounds: number, run: (round: number) => unknown): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) times.push(await time(() => run(round)))
  return median(times)
}
