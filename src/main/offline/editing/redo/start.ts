/*
 * Builds the one redo runner of the application and serves its requests to the pages. Each handler
 * finds the recording of the current user and passes it to the runner, whose refusals go back as
 * replies. Moving a recording to the Trash cancels its redo. After an undone summary, the
 * enrichment events are sent from here, as the runner itself knows nothing of them. The returned
 * stop ends the serving first and then waits for the runner.
 */
import { offlineRedo, type RedoStatus } from '@bridge/namespaces/offline/redo'
import * as schemas from '@bridge/schemas/editing'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { combineStops, type Stop } from '@main/lifecycle'
import type { LocalTranscriptionActivity } from '@main/offline/activity/activity'
import { recordingOfRow } from '@main/offline/enrich/recording'
import type { Enrichment } from '@main/offline/enrich/start'
import type { Hardware } from '@main/offline/hardware/hardware'
import type { LocalWork } from '@main/offline/jobs/local-work/start'
import { makeRoomForSpeechModel } from '@main/offline/jobs/service/make-room'
import type { LlmJobs } from '@main/offline/llm/queue/start'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import { BY_STAGING_ID, forRecordingHere, ID_REQUIRED } from '@main/offline/recordings/for-recording'
import { findRecordingHere } from '@main/offline/recordings/here'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { WhisperCliTranscriber } from '@main/offline/transcribe/whisper/whisper-cli-transcriber'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import type { Unsubscribe } from '@shared/events'
import { LocalRedoRunner } from './redos'

/**
 * Stands for a recording that is not found here, and is the fallback given to `valueOr` for the
 * status.
 */
export const NO_REDO: RedoStatus = { running: null, state: null, undo: null, inCloud: false, isUnchecked: false }

interface Needs {
  activity: LocalTranscriptionActivity
  hardware: Hardware
  recordings: LocalRecordings
  llm: LlmRuntime
  llmJobs: LlmJobs
  localWork: LocalWork
  /** The account gets the summary that is brought back. */
  enrichment: Pick<Enrichment, 'summaries' | 'chapters'>
}

export function startRedo({ recordings, activity, hardware, llm, llmJobs, localWork, enrichment }: Needs): Stop {
  const redos = new LocalRedoRunner({
    db: getDatabase(),
    busy: recordings.busy,
    activity,
    tracker: localWork.tracker,
    // A function and not an instance, so the final pass makes a transcriber when it needs one.
    makeTranscriber: () => new WhisperCliTranscriber(hardware),
    releaseGpu: (sttModelId) => makeRoomForSpeechModel(llm, llmJobs.handover, hardware, sttModelId),
  })
  const stopServing = combineStops(
    serveRedos(redos, enrichment),
    recordings.events.on('trashed', (row) => redos.cancel(row.client_staging_id)),
  )
  // The order matters: with the serving stopped first, no request can queue a redo behind the ones
  // being cancelled. The promise settles once the running work has ended, so whoever stops this
  // should await it.
  return () => {
    stopServing()
    return redos.stop()
  }
}

function serveRedos(redos: LocalRedoRunner, { summaries, chapters }: Needs['enrichment']): Unsubscribe {
  return serve(offlineRedo, {
    speakers: {
      args: [schemas.speakersRedo],
      run: okReply(
        forRecordingHere((_db, row, request) => redos.requestSpeakers(row, request)),
        'READ_FAILED',
      ),
      refuse: () => ID_REQUIRED,
    },
    transcript: {
      args: [schemas.transcriptRedo],
      run: okReply(
        forRecordingHere((_db, row, request) => redos.requestTranscript(row, request)),
        'READ_FAILED',
      ),
      refuse: () => ID_REQUIRED,
    },
    status: {
      args: BY_STAGING_ID.args,
      run: valueOr(
        NO_REDO,
        forUser((db, userId, id) => {
          // Looked up by hand instead of through `forRecordingHere`, because a recording that is
          // not here is no error for the status: it simply has no redo.
          const row = findRecordingHere(db, userId, id)
          return row ? redos.status(row) : NO_REDO
        }),
      ),
    },
    undo: {
      ...BY_STAGING_ID,
      run: okReply(
        forRecordingHere(async (_db, row) => {
          const undone = await redos.undo(row)
          // A refusal has no `kind`, so nothing is sent for one. Lines brought back need no event
          // for the account either, since the runner undoes them only for a recording that is not
          // in the cloud.
          if ('kind' in undone && undone.kind === 'summary') {
            // Both listeners are told, for the summary and for the chapters.
            for (const written of [summaries, chapters]) written.emit('stored', recordingOfRow(row))
          }
          return undone
        }),
        'WRITE_FAILED',
      ),
    },
    prepareSummary: {
      ...BY_STAGING_ID,
      run: okReply(
        forRecordingHere((_db, row) => redos.prepareSummary(row)),
        'WRITE_FAILED',
      ),
    },
  })
}
