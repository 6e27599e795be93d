/*
 * Keeps the waiting transcriptions in a table, so they outlast a restart. insertJob writes a job
 * with lists and options as JSON and flags as 0 or 1, and getOldestJob turns them back. The row
 * order is the queue: the lowest rowid is next, and a postponed job gets a new highest one. A
 * job's row stays while it runs, until deleteJob removes it.
 */
import type { Store } from '@cloud/store/store'
import { storedListOf } from '@cloud/store/stored-json'
import type { TranscriptionOptions } from '@shared/cloud/transcription'
import { parseJsonAs } from '@shared/schemas'
import type { TimeSpan } from '@shared/time/spans'
import * as z from 'zod'

export interface NewJob {
  mediaId: string
  /** Null: it is detected. */
  language: string | null
  /** The stretches that a live transcript lacks. A recording without any text is transcribed whole. */
  unheard?: TimeSpan[]
  /** The recording has its text, and is transcribed again from its beginning. */
  isRepeat?: boolean
  /** Of a repeat: the text stays, and only its speakers are found again. */
  onlySpeakers?: boolean
  options?: TranscriptionOptions
}

/**
 * A job as it is run: everything that was optional has a value.
 */
export interface TranscriptionJob extends Required<NewJob> {
  /**
   * Not stored with the job, but found through the work session of its media.
   */
  userId: string
  /**
   * The failures counted so far, as passed to postponeJob.
   */
  failures: number
}

export const transcriptionOptions = {
  fillerWords: z.boolean().optional(),
  piiRedaction: z.boolean().optional(),
  profanityFilter: z.boolean().optional(),
  punctuate: z.boolean().optional(),
  formatText: z.boolean().optional(),
  diarize: z.boolean().optional(),
  translateTo: z.string().max(50).optional(),
}

const storedOptions = z.object(transcriptionOptions)
/**
 * In seconds: the queue test adds 3600 to 3612 and finds its marker at 3,600,000 to 3,612,000 ms.
 */
const parseSpans = storedListOf(z.object({ start: z.number(), end: z.number() }))

export function insertJob(store: Store, job: NewJob): void {
  // The defaults describe a plain first transcription of the whole recording.
  const { mediaId, language, unheard = [], isRepeat = false, onlySpeakers = false, options = {} } = job
  store.run(
    `INSERT INTO transcription_jobs (media_id, language, unheard_json, is_repeat, only_speakers, options_json)
     VALUES (?, ?, ?, ?, ?, ?)`,
    mediaId,
    language,
    JSON.stringify(unheard),
    Number(isRepeat),
    Number(onlySpeakers),
    JSON.stringify(options),
  )
}

export function getOldestJob(store: Store): TranscriptionJob | undefined {
  // The columns as they are stored. Those that differ from the job's own types are listed again
  // below.
  const row = store.get<
    Pick<TranscriptionJob, 'mediaId' | 'userId' | 'language' | 'failures'> & {
      unheard: string
      isRepeat: number
      onlySpeakers: number
      options: string
    }
  >(
    `SELECT media_id AS mediaId, user_id AS userId, language, unheard_json AS unheard, is_repeat AS isRepeat,
            only_speakers AS onlySpeakers, options_json AS options, failures
     FROM transcription_jobs AS job
     JOIN media ON media.id = media_id
     JOIN work_sessions AS session ON session.id = session_id
     ORDER BY job.rowid LIMIT 1`,
  )
  // The converted values come after the row and replace its raw ones. Options that cannot be read
  // count as none. Without any job the result is undefined, which tells the queue that there is
  // nothing to do.
  return (
    row && {
      ...row,
      unheard: parseSpans(row.unheard),
      isRepeat: row.isRepeat === 1,
      onlySpeakers: row.onlySpeakers === 1,
      options: parseJsonAs(storedOptions, row.options) ?? {},
    }
  )
}

/**
 * Also true of the running job. The queue relies on this: if the row is gone during the run, the
 * recording was deleted.
 */
export function hasJob(store: Store, mediaId: string): boolean {
  return !!store.get('SELECT 1 FROM transcription_jobs WHERE media_id = ?', mediaId)
}

/** Whether words that did not come live are still to be heard. */
export function hasUnheardWords(store: Store, mediaId: string): boolean {
  // Compares with the exact text that insertJob writes for an empty list, so both have to keep the
  // same form.
  return !!store.get("SELECT 1 FROM transcription_jobs WHERE media_id = ? AND unheard_json <> '[]'", mediaId)
}

/** Behind the others. */
export function postponeJob(store: Store, mediaId: string, failures: number): void {
  // With rowids 1, 2 and 3, job 1 becomes 4 and job 2 is next. A job that waits alone also gets a
  // higher number but remains the oldest.
  const sql = `UPDATE transcription_jobs SET failures = ?, rowid = (SELECT max(rowid) + 1 FROM transcription_jobs)
               WHERE media_id = ?`
  store.run(sql, failures, mediaId)
}

export function deleteJob(store: Store, mediaId: string): void {
  store.run('DELETE FROM transcription_jobs WHERE media_id = ?', mediaId)
}
