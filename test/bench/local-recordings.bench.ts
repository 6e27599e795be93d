/*
 * Measures how fast local recordings are listed, and what it costs to read their speakers in the
 * background. One start saves 1,000 recordings and stops; a second start on the same folder lists
 * them, so the first list has nothing warm from an earlier list. `readPeople` then builds on those
 * rows and files, raises them to 10,000 and starts a third time. The steps must therefore keep
 * their order. The database is closed before the folder is removed.
 */
import { linkSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { closeDatabase, getDatabase } from '@main/database/connection'
import { saveLocalEnrichment } from '@main/database/local/enrichment'
import { execute, selectValue, transaction } from '@main/database/statements'
import { getStagingPath, writeStagingFile } from '@main/offline/recordings/staging-file'
import { type LocalRecordings, startLocalRecordings } from '@main/offline/recordings/start'
import { setCurrentUserId } from '@main/session'
import { installShell } from '@main/shell'
import { asStagingId, asUserId } from '@shared/ids'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import { SECOND } from '@shared/time/durations'
import { createFakeShell } from '@shell/fake'
import { addSyncRow } from '@test/fixtures/local-recording'
import { removeFolder } from '@test/fixtures/remove-folder'
import { startLoadMeter } from '@test/journeys/support/load-meter'
import { type Figure, median, time } from './figures'

const USER = asUserId('user')
const RECORDINGS = 1000
/**
 * The total after `readPeople`, including the first 1,000.
 */
const MANY = 10_000
const WATCHED_SEC = 10
const HOUR_SECONDS = 3600
const WORDS_A_LINE = 10
/**
 * An hour has 3,600 / 4 = 900 lines and so 9,000 words, which makes parsing a transcript costly
 * enough to show.
 */
const LINE_SECONDS = 4

/** The real handler, database and files. The reply is copied once, as the bridge does. */
export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  try {
    const saving = startOn(folder)
    await saveRecordings(saving.recordings)
    saving.recordings.stop()

    const { recordings, page } = startOn(folder)
    const list = () => page.call<{ rows: { title: string | null }[] }>('offline:queue:list-all-for-user')
    // Counts only from here, so the saving above is left out and the lists are counted.
    const parsed = countParsedTranscripts()
    const times: number[] = []
    // The first time is a figure of its own. It is also among the eleven of the median, where one
    // slow value hardly matters.
    for (let round = 0; round < 11; round++) times.push(await time(list))
    const titled = (await list()).rows.filter(({ title }) => title).length
    recordings.stop()
    // The entries are evaluated in order. `parsed()` puts the real `JSON.parse` back before
    // `readPeople` begins, so the reading there runs without the counter.
    return [
      { name: 'the first list of 1,000 local hours after a start', value: times[0] ?? 0, unit: 'ms', atMost: 100 },
      { name: 'a later list', value: median(times), unit: 'ms', atMost: 100 },
      { name: 'recordings listed with their title', value: titled, unit: '', atLeast: RECORDINGS },
      { name: 'transcripts parsed for the lists', value: parsed(), unit: '', atMost: 0 },
      ...(await readPeople(folder)),
    ]
  } finally {
    closeDatabase()
    await removeFolder(folder)
  }
}

/** After an update from a version that did not store who speaks: the names are read beside whatever else happens. */
async function readPeople(folder: string): Promise<Figure[]> {
  const db = getDatabase()
  // One transaction for the 9,000 recordings, so they are not committed one by one.
  transaction(db, () => {
    for (let index = RECORDINGS; index < MANY; index++) {
      const stagingId = asStagingId(`recording-${index}`)
      const path = getStagingPath(stagingId, '.json')
      // A hard link takes no room for another transcript: recording 1003 shares the file of
      // recording 3. Each file so has ten names, and writing into one in place would change all
      // ten.
      linkSync(getStagingPath(asStagingId(`recording-${index % RECORDINGS}`), '.json'), path)
      addSyncRow(db, USER, stagingId, { staging_json_path: path, sync_scope: 'local' })
      // The title is copied together with its file version, which still fits because the link
      // leads to the very same file.
      const sql = `
        INSERT INTO local_recording_titles (staging_id, title, file_version)
        SELECT ?, title, file_version FROM local_recording_titles WHERE staging_id = ?`
      execute(db, sql, stagingId, `recording-${index % RECORDINGS}`)
    }
    // Clears the speakers of all 10,000 rows, the first 1,000 too, so `countRead` starts from
    // zero.
    execute(db, 'UPDATE local_recording_titles SET speakers = NULL, attendees = NULL')
  })
  const countRead = () =>
    selectValue<number>(db, 'SELECT COUNT(*) FROM local_recording_titles WHERE speakers IS NOT NULL') ?? 0

  const { recordings, page } = startOn(folder)
  // Timed directly after the start, with all speakers still to be read.
  const listMs = await time(() => page.call('offline:queue:list-all-for-user'))
  // Meter, processor time and count begin together, after the list, so its work is not charged to
  // the reading.
  const [stopMeter, before, readBefore] = [startLoadMeter(), process.cpuUsage(), countRead()]
  await setTimeout(WATCHED_SEC * SECOND)
  // Given the earlier reading, `cpuUsage` returns the difference, in microseconds. 2,500,000 of
  // them over the ten seconds are 0.25 cores.
  const { user, system } = process.cpuUsage(before)
  const { longestComputingMs } = stopMeter()
  const perSecond = (countRead() - readBefore) / WATCHED_SEC
  recordings.stop()
  return [
    { name: 'the first list of 10,000 local hours after an update', value: listMs, unit: 'ms', atMost: SECOND },
    {
      name: 'the main process while it then reads who speaks in them',
      value: (user + system) / 1000 / SECOND / WATCHED_SEC,
      unit: 'cores',
      atMost: 0.35,
      detail: `${perSecond.toFixed(0)} recordings a second`,
    },
    { name: 'its longest computing meanwhile', value: longestComputingMs, unit: 'ms', atMost: 50 },
  ]
}

function startOn(folder: string) {
  // `getDatabase` takes no path, so the folder reaches it through the shell, which has to be
  // installed first. The user is set before the recordings start, and rows are saved under the
  // same user.
  const shell = createFakeShell(folder)
  installShell(shell)
  getDatabase()
  setCurrentUserId(USER)
  return { recordings: startLocalRecordings(), page: shell.openWindow().page }
}

async function saveRecordings({ ledger }: LocalRecordings): Promise<void> {
  // Made once and written into each recording, which therefore differ only in id and title.
  const segments = Array.from({ length: HOUR_SECONDS / LINE_SECONDS }, (_, index) => lineAt(index * LINE_SECONDS))
  for (let index = 0; index < RECORDINGS; index++) {
    const clientStagingId = asStagingId(`recording-${index}`)
    // The file is written before its row, because the ledger needs the path.
    const stagingJsonPath = await writeStagingFile({ clientStagingId, title: `Meeting ${index}`, segments })
    const facts = { durationSeconds: HOUR_SECONDS, language: 'en', sttModelId: 'whisper-small' }
    ledger.recordLocalTranscription({ userId: USER, clientStagingId, stagingJsonPath, ...facts })
    saveLocalEnrichment(getDatabase(), {
      stagingId: clientStagingId,
      suggestedTranscriptName: 'The railing of the bridge',
      oneLinerSummary: 'The railing will be larch with covered screws, and the footpath closes in March.',
      summaryMarkdown: 'What was said, in a few lines. '.repeat(60),
    })
  }
}

function lineAt(start: number): TranscriptSegment {
  // 0.4 s a word. The line at 8 s has words at 8–8.4 s, 8.4–8.8 s and so on, the last ending at 12
  // s with the line.
  const wordSeconds = LINE_SECONDS / WORDS_A_LINE
  const words = Array.from({ length: WORDS_A_LINE }, (_, index) => ({
    text: 'railing',
    start: start + index * wordSeconds,
    end: start + (index + 1) * wordSeconds,
  }))
  return { start, end: start + LINE_SECONDS, speaker: 'Speaker A', text: 'railing '.repeat(WORDS_A_LINE), words }
}

/** Counts from now until the returned function is called. */
function countParsedTranscripts(): () => number {
  const { parse } = JSON
  let count = 0
  JSON.parse = (text, reviver) => {
    // A transcript is known by its key `segments`. Other JSON passes through uncounted.
    if (text.includes('"segments"')) count++
    return parse(text, reviver)
  }
  // Ends the count and restores the original function, so it is to be called once, after the last
  // list.
  return () => {
    JSON.parse = parse
    return count
  }
}
