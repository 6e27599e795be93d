/** Cuts a recording down to a part of it. Media and text are stored whole, so that it can be undone. */
import { userRouter } from '@cloud/areas/account/user-router'
import { requireOwnTranscript } from '@cloud/areas/transcripts/access'
import { getWholeSegments, markSummaryAgain } from '@cloud/areas/transcripts/transcripts'
import { readBody } from '@cloud/http/input'
import { invalid, Refusal } from '@cloud/http/refusal'
import { isUnderWay, type TranscriptDetail } from '@shared/cloud/transcripts'
import type { CloudTrimBlock, CloudTrimOptions, TrimmedTranscript, UntrimmedTranscript } from '@shared/cloud/trims'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { SECOND, type Seconds } from '@shared/time/durations'
import * as z from 'zod'

/**
 * Seconds from the beginning of the whole recording, also when it is trimmed already.
 */
const time = z.number().min(0)
/** A player may know the length a little more exactly. */
const END_TOLERANCE: Seconds = 1

export const trimRoutes = userRouter()
  .get('/transcripts/:id/trim', (c) => {
    const transcript = requireOwnTranscript(c, c.req.param('id'))
    // Reads the whole text, so an existing trim does not change the answer. Segments without words
    // don't count as speech.
    const ends = getWholeSegments(c.var.store, transcript.id).flatMap(({ text, end }) => (text.trim() ? end : []))
    return c.json<CloudTrimOptions>({
      durationSec: transcript.duration || null,
      lastSpeechSec: ends.length > 0 ? ends.reduce((last, end) => Math.max(last, end)) / SECOND : null,
      trim: transcript.trim ?? null,
      blocked: blockOf(transcript),
    })
  })

  .post('/transcripts/:id/trim', async (c) => {
    const { startSec, endSec } = await readBody(c, { startSec: time, endSec: time })
    const transcript = requireOwnTranscript(c, c.req.param('id'))
    const { id, duration } = transcript
    const blocked = blockOf(transcript)
    // Comes before the check of the range, so a recording without a length is told that, and not
    // that its range is wrong.
    if (blocked) throw new Refusal(409, blocked, FAILURE_SENTENCES.recordingNotTrimmable)
    // For a recording of 60 s, an end of 61 passes and is stored as 60, while 61.5 is refused. An
    // empty or reversed range is refused too.
    if (endSec <= startSec || endSec > duration + END_TOLERANCE) throw invalid('The range is not one of the recording')

    const { store } = c.var
    // The new range and the mark on the summary are stored together or not at all.
    store.transaction(() => {
      // A second trim overwrites the range of the first instead of cutting further into it, so it
      // can also bring words back. The whole length stays as the first one stored it.
      store.run(
        `INSERT INTO transcript_trims (transcript_id, start_sec, end_sec, whole_sec, trimmed_at)
         VALUES (:id, :startSec, :endSec, :duration, now())
         ON CONFLICT DO UPDATE SET start_sec = :startSec, end_sec = :endSec, trimmed_at = now()`,
        { id, startSec, endSec: Math.min(endSec, duration), duration },
      )
      markSummaryAgain(store, id)
    })
    // Read again so that the reply has the trim as it was stored, with the limited end and the
    // time of the trim.
    const { trim } = requireOwnTranscript(c, id)
    if (!trim) throw new Refusal(500, 'TRIM_FAILED', 'The recording was not trimmed.')
    return c.json<TrimmedTranscript>({ success: true, transcriptId: id, trim })
  })

  .delete('/transcripts/:id/trim', (c) => {
    const { id } = requireOwnTranscript(c, c.req.param('id'))
    const { store } = c.var
    store.transaction(() => {
      // Doesn't ask whether there was a trim, so an undo without one is no error.
      store.run('DELETE FROM transcript_trims WHERE transcript_id = ?', id)
      markSummaryAgain(store, id)
    })
    return c.json<UntrimmedTranscript>({ success: true, transcriptId: id, editsKept: true })
  })

function blockOf({ status, duration, qualityCheck }: TranscriptDetail): CloudTrimBlock | null {
  // A new transcription under way blocks a finished recording as well, and this is told before a
  // missing length.
  if (status !== 'completed' || isUnderWay(qualityCheck?.retranscribe)) return 'PROCESSING'
  return duration > 0 ? null : 'NO_LENGTH'
}
