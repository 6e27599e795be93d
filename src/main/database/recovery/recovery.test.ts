import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { getShell, getUserDataDir } from '@main/shell'
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import { markRescued } from '@node/sqlite/kept-files'
import {
  flipBit,
  leafPagesOf,
  offsetInIndexRoot,
  overwritePages,
  PAGE_BYTES,
  seededRandom,
} from '@test/fixtures/damaged-database'
import { ADA, openTestDatabase } from '@test/fixtures/database'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import Sqlite from 'better-sqlite3'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { upsertAndPruneTranscripts, upsertTranscriptDetail } from '../cache/cached-transcripts'
import { searchTranscripts } from '../cache/transcript-search'
import { closeDatabase, DATABASE_FILE_NAME, getDatabase, isDatabaseDamaged } from '../connection'
import { getMeetingNotes, saveMeetingNotes } from '../meetings/meeting-notes'
import { getAllNonCompleteSaveQueueItems, insertSaveQueueItem } from '../meetings/save-queue'
import { MIGRATIONS } from '../migrations/list'
import { runMigrations } from '../migrations/runner'
import { openAndMigrate } from '../open'
import { getSetting, setSetting } from '../settings'
import { type Db, selectAll, selectValues, transaction } from '../statements'
import { readSyncState, writeSyncState } from '../sync/sync-state'
import { onDatabaseDamaged } from './damage'
import { clearDbRecoveryNotice, getDbRecoveryNotice, rememberRecoveryThisBoot } from './notice'
import { quarantineCorruptDatabase } from './quarantine'
import { recoverCorruptDatabase } from './rebuild'

const dbPath = () => join(getUserDataDir(), DATABASE_FILE_NAME)
const filesLike = (pattern: RegExp) => readdirSync(getUserDataDir()).filter((name) => pattern.test(name))
const keptFiles = () => filesLike(/^quorvel\.corrupt-.*\.db$/)
const lostTables = () => getDbRecoveryNotice()?.tables.filter(({ readError }) => readError)
const savedIds = (db: Db) => selectValues<string>(db, 'SELECT id FROM meeting_save_queue ORDER BY id')

beforeEach(() => {
  installFakeShell()
  clearDbRecoveryNotice()
})

/** What a process remembers of a file goes by its path, so a copy is opened as the next process would open it. */
function openAtNextStart(): Db {
  closeDatabase()
  const copy = temporaryFolder()
  cpSync(getUserDataDir(), copy, { recursive: true })
  getShell().app.setFolder('userData', copy)
  return openTestDatabase()
}

/** Damages a table in a file that is too large to be checked whole at every start. */
function damageInLargeFile(table: string): void {
  const bad = leafPagesOf(getDatabase(), table)
  closeDatabase()
  overwritePages(dbPath(), bad)
  // Empty pages at the end make it large without anything to write or copy.
  truncateSync(dbPath(), 10_000 * PAGE_BYTES)
}

/** Fills the save queue, and returns which pages each row needs: its own and those above it in the tree. */
function queueMeetings(db: Db, count: number): { id: string; pages: number[] }[] {
  const ids = Array.from({ length: count }, (_, index) => `meeting-${String(index).padStart(5, '0')}`)
  transaction(db, () => {
    for (const id of ids) insertSaveQueueItem(db, ADA, { id, notes_markdown: 'note '.repeat(120) })
  })
  const sql = "SELECT path, pageno, pagetype, ncell FROM dbstat WHERE name = 'meeting_save_queue' ORDER BY path"
  const tree = selectAll<{ path: string; pageno: number; pagetype: string; ncell: number }>(db, sql)
  return tree
    .filter((page) => page.pagetype === 'leaf')
    .flatMap((leaf) => {
      const pages = tree.filter((page) => leaf.path.startsWith(page.path)).map((page) => page.pageno)
      return ids.splice(0, leaf.ncell).map((id) => ({ id, pages }))
    })
}

describe('a file that opens but has bad pages further on', () => {
  test('is kept, and every row before, between and behind the damage is saved', () => {
    const rows = queueMeetings(openTestDatabase(), 3000)
    setSetting('default_language', 'de')
    const leaves = leafPagesOf(getDatabase(), 'meeting_save_queue')
    const bad = [...leaves.slice(0, 1), ...leaves.slice(40, 42), ...leaves.slice(43, 200), ...leaves.slice(-1)]
    closeDatabase()
    overwritePages(dbPath(), bad)
    const damagedBytes = readFileSync(dbPath())

    const onRecoveryProgress = vi.fn()
    const db = getDatabase({ onRecoveryProgress })

    const readable = rows.filter(({ pages }) => !pages.some((page) => bad.includes(page))).map(({ id }) => id)
    expect(savedIds(db)).toEqual(readable)
    expect(getSetting('default_language')).toBe('de')
    expect(db.pragma('integrity_check', { simple: true })).toBe('ok')
    const notice = getDbRecoveryNotice()
    expect(notice).toMatchObject({ salvageComplete: true, schemaReadable: true })
    expect(notice?.tables.filter(({ readError }) => readError)).toMatchObject([
      { table: 'meeting_save_queue', copied: readable.length },
    ])
    expect(readFileSync(notice?.backupPath ?? '').equals(damagedBytes)).toBe(true)
    expect(onRecoveryProgress).toHaveBeenCalledWith({ stage: 'copying', rowsCopied: notice?.rowsCopied })
  })

  test('gets its search index back, pulls from the beginning, looks for lost recordings, and notes outlive the row of their meeting', () => {
    const db = openTestDatabase()
    upsertAndPruneTranscripts(db, ADA, [{ id: 't1', fileName: 'Budget' }])
    upsertTranscriptDetail(db, ADA, 't1', { text: 'We need more llamas' })
    saveMeetingNotes(db, 'm1', { rawContent: 'Call Ben' })
    writeSyncState(db, 'prompts_last_sync_at', '5')
    writeSyncState(db, `staging_reconciled:${ADA}`, '0')
    const bad = [...leafPagesOf(db, 'transcripts_fts_data'), ...leafPagesOf(db, 'meeting_sessions')]
    closeDatabase()
    overwritePages(dbPath(), bad)

    const rebuilt = getDatabase()
    expect(searchTranscripts(rebuilt, ADA, 'llamas')).toMatchObject([{ transcript_id: 't1', title: 'Budget' }])
    expect(getMeetingNotes(rebuilt, 'm1')?.raw_content).toBe('Call Ben')
    expect(readSyncState(rebuilt, 'prompts_last_sync_at')).toBeNull()
    expect(readSyncState(rebuilt, `staging_reconciled:${ADA}`)).toBeNull()
    expect(rebuilt.pragma('foreign_key_check')).toEqual([])
  })
})

test.each([
  { name: 'damage in the log of a killed run', brokenTransaction: 1, isNoticed: true, kept: ['m0'] },
  { name: 'a last transaction that the kill cut short', brokenTransaction: 2, isNoticed: false, kept: ['m0', 'm1'] },
])('$name is noticed: $isNoticed', ({ brokenTransaction, isNoticed, kept }) => {
  const db = openTestDatabase()
  db.pragma('wal_checkpoint(TRUNCATE)')
  const log = `${dbPath()}-wal`
  const ends = ['m0', 'm1', 'm2'].map((id) => {
    insertSaveQueueItem(db, ADA, { id })
    return statSync(log).size
  })
  const killed = temporaryFolder()
  cpSync(getUserDataDir(), killed, { recursive: true })
  closeDatabase()
  flipBit(join(killed, `${DATABASE_FILE_NAME}-wal`), () => (ends[brokenTransaction] ?? 0) - 100)
  getShell().app.setFolder('userData', killed)

  expect(savedIds(getDatabase())).toEqual(kept)
  expect(getDbRecoveryNotice()?.error).toBe(isNoticed ? 'the log is damaged' : undefined)
})

describe('damage in a large file', () => {
  test('is reported once when a query finds it, and rebuilt at the next start, not by a late write of this one', () => {
    const db = openTestDatabase()
    saveMeetingNotes(db, 'm1', { rawContent: 'Call Ben' })
    damageInLargeFile('meeting_notes')
    const listener = vi.fn()
    onTestFinished(onDatabaseDamaged(listener))

    for (const id of ['m1', 'm1']) expect(() => getMeetingNotes(getDatabase(), id)).toThrow('malformed')
    expect([isDatabaseDamaged(), listener.mock.calls.length]).toEqual([true, 1])
    closeDatabase()
    insertSaveQueueItem(getDatabase(), ADA, { id: 'during-quit' })
    expect(keptFiles()).toEqual([])

    expect(savedIds(openAtNextStart())).toEqual(['during-quit'])
    expect(isDatabaseDamaged()).toBe(false)
    openAtNextStart()
    expect(keptFiles()).toHaveLength(1)
  })

  test('is rebuilt at once where the start itself would find it', () => {
    openTestDatabase()
    damageInLargeFile('desktop_settings')
    getDatabase()
    expect([getSetting('default_language'), keptFiles().length]).toEqual(['auto', 1])
  })
})

test('cut at a random byte, 100 times: it opens, or is rebuilt and says so, and every readable row is there', () => {
  const rows = queueMeetings(openTestDatabase(), 2000)
  const schemaPages = selectValues<number>(getDatabase(), "SELECT pageno FROM dbstat WHERE name = 'sqlite_schema'")
  closeDatabase()
  const whole = readFileSync(dbPath())
  const random = seededRandom(20261226)
  const cuts = [
    17,
    PAGE_BYTES,
    whole.length - 100,
    ...Array.from({ length: 97 }, () => Math.floor(random() * whole.length)),
  ]

  for (const cut of cuts) {
    getShell().app.setFolder('userData', temporaryFolder())
    writeFileSync(dbPath(), whole.subarray(0, cut))
    const db = getDatabase()
    const saved = new Set(savedIds(db))
    const lost = rows.filter(({ id }) => !saved.has(id))
    const isReadable = (pages: number[]) => Math.max(...pages, ...schemaPages) * PAGE_BYTES <= cut

    expect(
      lost.filter(({ pages }) => isReadable(pages)),
      `cut at ${cut}`,
    ).toEqual([])
    expect(getDbRecoveryNotice(), `cut at ${cut}`).toMatchObject({ salvageComplete: true })
    expect(db.pragma('quick_check', { simple: true })).toBe('ok')
    clearDbRecoveryNotice()
    closeDatabase()
  }
}, 180_000)

test('a file that is no database gives an empty one, and the notice stays until it was seen', () => {
  writeFileSync(dbPath(), 'not a database '.repeat(500))
  openTestDatabase()
  const backupPath = join(getUserDataDir(), keptFiles()[0] ?? '')
  const notice = { backupPath, source: 'none', schemaReadable: false, rowsCopied: 0 }
  expect(getDbRecoveryNotice()).toMatchObject(notice)
  expect(JSON.parse(getSetting('db_recovery_notice') ?? '')).toMatchObject(notice)
  clearDbRecoveryNotice()
  expect(getDbRecoveryNotice()).toBeNull()
})

test('what was set aside goes after a month, but not before the notice was seen, nor if anything in it was lost', () => {
  writeFileSync(dbPath(), 'not a database '.repeat(500))
  openTestDatabase()
  const [recent] = keptFiles()
  const lost = 'quorvel.corrupt-2020-01-02T03-04-05-006Z.db'
  const rescued = ['2020', '2090'].map((year) => `quorvel.corrupt-${year}-01-03T03-04-05-006Z.db`)
  for (const name of [lost, ...rescued]) {
    for (const suffix of ['', '-wal', '.schema']) writeFileSync(join(getUserDataDir(), name + suffix), '')
  }
  for (const name of rescued) markRescued(join(getUserDataDir(), name))
  const keptAfterStart = () => {
    closeDatabase()
    getDatabase()
    return filesLike(/corrupt/)
  }
  expect(keptAfterStart()).toHaveLength(12)
  clearDbRecoveryNotice()
  expect(keptAfterStart().sort()).toEqual([lost, `${lost}-wal`, `${lost}.schema`, recent])
})

test('a file is rebuilt only once in a process', () => {
  writeFileSync(dbPath(), 'not a database '.repeat(500))
  openTestDatabase()
  closeDatabase()
  overwritePages(dbPath(), [1])
  expect(getDatabase).toThrow('malformed')
  expect(keptFiles()).toHaveLength(1)
})

describe('one flipped bit', () => {
  const inSchema = (text: string) => (bytes: Buffer) =>
    bytes.indexOf(text, bytes.indexOf('CREATE TABLE meeting_save_queue'))

  test.each<{ where: string; locate: (db: Db) => (bytes: Buffer) => number; mask?: number }>([
    { where: 'an index', locate: (db) => offsetInIndexRoot(db, 'idx_meeting_save_queue_user', ADA) },
    { where: 'the name of a column', locate: () => inSchema('notes_markdown') },
    { where: 'a constraint', locate: () => inSchema("ending_upload', 'uploading_") },
    { where: "a table's syntax", locate: () => inSchema('(') },
    { where: 'the signature', locate: () => () => 3 },
    { where: 'the page size', locate: () => () => 16 },
    { where: 'the write version', locate: () => () => 18 },
    { where: 'the page count', locate: () => (bytes) => (bytes[30] === 1 ? 30 : -1) },
    { where: 'the schema format', locate: () => () => 47 },
    { where: 'the text encoding', locate: () => () => 59, mask: 0x02 },
  ])('in $where is found at start, and costs no row', ({ locate, mask }) => {
    const db = openTestDatabase()
    queueMeetings(db, 1000)
    const before = getAllNonCompleteSaveQueueItems(db, ADA)
    const offset = locate(db)
    closeDatabase()
    flipBit(dbPath(), offset, mask)
    const damagedBytes = readFileSync(dbPath())

    expect(getAllNonCompleteSaveQueueItems(getDatabase(), ADA)).toEqual(before)
    expect(insertSaveQueueItem(getDatabase(), ADA, { id: 'next', notes_markdown: 'new' })).toBe(true)
    expect(lostTables()).toEqual([])
    expect(readFileSync(getDbRecoveryNotice()?.backupPath ?? '').equals(damagedBytes)).toBe(true)
    expect(filesLike(/working-copy|rebuilding/)).toEqual([])
    expect(filesLike(/whole/)).toHaveLength(1)
  })
})

test('rows that a page hides without an error are reported as missing', () => {
  const db = openTestDatabase()
  queueMeetings(db, 100)
  const [page = 0] = leafPagesOf(db, 'meeting_save_queue')
  closeDatabase()
  const cellCountOffset = (page - 1) * PAGE_BYTES + 4
  const bytes = readFileSync(dbPath())
  bytes.writeUInt8(bytes.readUInt8(cellCountOffset) - 1, cellCountOffset)
  writeFileSync(dbPath(), bytes)
  expect(savedIds(getDatabase())).toHaveLength(99)
  expect(lostTables()).toMatchObject([{ table: 'meeting_save_queue', copied: 99 }])
})

test.each([
  { copy: 'with', lost: [] },
  { copy: 'without', lost: [{ table: 'recording_sessions', copied: 0, readError: 'no such table' }] },
])('a lost page of the schema, $copy the copy of it, costs $lost', ({ copy, lost }) => {
  const db = openTestDatabase()
  queueMeetings(db, 100)
  const firstPage = leafPagesOf(db, 'sqlite_schema').slice(0, 1)
  closeDatabase()
  overwritePages(dbPath(), firstPage)
  if (copy === 'without') rmSync(`${dbPath()}.schema`)
  expect(savedIds(getDatabase())).toHaveLength(100)
  expect(lostTables()).toEqual(expect.arrayContaining(lost))
  expect(lostTables()?.length === 0).toBe(copy === 'with')
})

test('a schema that was changed on purpose is not damage', () => {
  openTestDatabase().exec('CREATE TABLE added_later (id)')
  openAtNextStart()
  expect(keptFiles()).toEqual([])
})

test('a file cut to 0 bytes is reported, and its write-ahead log is kept', () => {
  writeFileSync(dbPath(), '')
  writeFileSync(`${dbPath()}-wal`, 'the last changes')
  openTestDatabase()
  expect(getDbRecoveryNotice()).toMatchObject({ salvageComplete: true, rowsCopied: 0 })
  expect(readFileSync(`${getDbRecoveryNotice()?.backupPath}-wal`, 'utf8')).toBe('the last changes')
})

test('a table is reported as lost only when the damaged file once had it', () => {
  const old = new Sqlite(dbPath())
  runMigrations(
    old,
    MIGRATIONS.filter(({ version }) => version <= 24),
  )
  old.exec('DROP TABLE calendar_events')
  old.close()
  flipBit(dbPath(), () => 0)
  openTestDatabase()
  expect(lostTables()).toMatchObject([{ table: 'calendar_events' }])
})

describe('an interrupted rebuild', () => {
  const MEETINGS = 8000
  const rebuild = (options: Partial<Parameters<typeof recoverCorruptDatabase>[0]>) => () =>
    recoverCorruptDatabase({ dbPath: dbPath(), cause: 'test', openAndMigrate, ...options })

  beforeEach(() => {
    queueMeetings(openTestDatabase(), MEETINGS)
    upsertAndPruneTranscripts(getDatabase(), ADA, [{ id: 't1', fileName: 'Budget' }])
    setSetting('db_recovery_notice', JSON.stringify({ backupPath: 'older', salvageComplete: true, tables: [] }))
    closeDatabase()
  })

  function expectEverythingBack(db: Db): void {
    expect(savedIds(db)).toHaveLength(MEETINGS)
    expect(searchTranscripts(db, ADA, 'budget')).toHaveLength(1)
    expect(keptFiles()).toHaveLength(1)
    const notice = getDbRecoveryNotice()
    expect(notice).toMatchObject({ salvageComplete: true, backupPath: join(getUserDataDir(), keptFiles()[0] ?? '') })
    expect(notice?.tables).toContainEqual({ table: 'meeting_save_queue', copied: MEETINGS })
    expect([notice?.error, lostTables()]).toEqual([undefined, []])
  }

  test('continues at the next start, wherever the process was killed', () => {
    // The files as they are at one moment are what a kill at that moment leaves.
    const snapshots: string[] = []
    const takeSnapshot = () => {
      const snapshot = temporaryFolder()
      cpSync(getUserDataDir(), snapshot, { recursive: true })
      snapshots.push(snapshot)
    }
    const openAfterSnapshot = (path: string) => {
      takeSnapshot()
      return openAndMigrate(path)
    }
    rebuild({ openAndMigrate: openAfterSnapshot, onProgress: takeSnapshot })().db.close()

    expect(snapshots.length).toBeGreaterThan(4)
    for (const snapshot of snapshots) {
      for (const name of filesLike(/^quorvel/)) rmSync(join(getUserDataDir(), name))
      cpSync(snapshot, getUserDataDir(), { recursive: true })
      const { db, notice } = rebuild({})()
      rememberRecoveryThisBoot(notice)
      expectEverythingBack(db)
      db.close()
    }
  }, 60_000)

  test('continues at the next start after the disk ran full', () => {
    const openOnSmallDisk = (path: string) => {
      const db = openAndMigrate(path)
      db.pragma('max_page_count = 1000')
      return db
    }
    expect(rebuild({ openAndMigrate: openOnSmallDisk })).toThrow('disk is full')
    expectEverythingBack(getDatabase())
  })

  test('does not begin without room for the copy', () => {
    const files = filesLike(/^quorvel/)
    expect(rebuild({ freeBytes: () => 1024 * 1024 })).toThrow('free disk space')
    expect(filesLike(/^quorvel/)).toEqual(files)
  })
})

test('when no fresh database can be made, the damaged one is back in its place', () => {
  writeFileSync(dbPath(), 'damaged')
  const failHalfway = (path: string) => {
    writeFileSync(path, '')
    throw new Error('disk full')
  }
  expect(() => recoverCorruptDatabase({ dbPath: dbPath(), cause: 'test', openAndMigrate: failHalfway })).toThrow(
    'disk full',
  )
  expect(readFileSync(dbPath(), 'utf8')).toBe('damaged')
  expect(keptFiles()).toEqual([])
  expect(filesLike(/^quorvel\.rebuild-failed-.*\.db$/)).toHaveLength(1)
})

test('the side files move with the database, or nothing moves', () => {
  const now = new Date('2026-10-11T01:02:03.004Z')
  for (const suffix of ['', '-wal']) writeFileSync(dbPath() + suffix, `file${suffix}`)
  mkdirSync(join(getUserDataDir(), 'quorvel.corrupt-2026-10-11T01-02-03-004Z.db', 'taken'), { recursive: true })
  expect(() => quarantineCorruptDatabase(dbPath(), now)).toThrow()
  expect(readFileSync(`${dbPath()}-wal`, 'utf8')).toBe('file-wal')

  const { backupPath, moved } = quarantineCorruptDatabase(dbPath(), new Date())
  expect(moved).toEqual(['-wal', ''])
  expect([existsSync(`${backupPath}-wal`), existsSync(dbPath())]).toEqual([true, false])
})

test.each([
  { error: { code: 'SQLITE_CORRUPT_INDEX' }, isDamage: true },
  { error: new Error('Database disk image is malformed'), isDamage: true },
  { error: { code: 'SQLITE_BUSY', message: 'database is locked' }, isDamage: false },
  { error: null, isDamage: false },
])('$error is damage: $isDamage', ({ error, isDamage }) => {
  expect(isCorruptDatabaseError(error)).toBe(isDamage)
})
