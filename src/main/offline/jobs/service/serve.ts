/** Transcription outside the queue. It keeps no recording. */
import { existsSync } from 'node:fs'
import { directTranscription, type ModelTestResult } from '@bridge/namespaces/offline/transcribe'
import * as schemas from '@bridge/schemas/transcription-jobs'
import { runInBackground } from '@main/background'
import type { Db } from '@main/database/statements'
import { withTemporaryFolder } from '@main/files/temporary'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import { serve } from '@main/serve'
import { getCurrentUserId, requireUserId } from '@main/session'
import { broadcast } from '@main/window/push'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type * as z from 'zod'
import { getSamplePath } from '../sample'
import { requireSourcePath } from '../source-path'
import type { FileTranscriber, FileTranscription } from './file-transcriber'

type DirectRequest = z.infer<typeof schemas.directRequest>

/** Stopping also cancels what still runs. */
export function serveDirectTranscription(db: Db, transcriber: FileTranscriber): Unsubscribe {
  // Shared by direct transcriptions and model tests, so one abort reaches whatever is running. An
  // aborted controller can't be reset; serving again takes a new call.
  const stopped = new AbortController()
  // The working copy of the sound lies in this folder, which belongs to the one call. That is why
  // the callers below take only `result` and leave the path of the copy alone.
  const transcribe = (request: DirectRequest, onProgress: FileTranscription['onProgress']) =>
    withTemporaryFolder((folder) => transcriber.transcribe({ ...request, folder, signal: stopped.signal, onProgress }))

  function start(request: DirectRequest): void {
    // Read before the background work begins, so that an error here reaches the page's request and
    // the owner is fixed for the whole run.
    const userId = requireUserId()
    // Asked anew for each message. If another user is current by then, the transcription still
    // runs on, but its progress and result are not broadcast.
    const isOwnerHere = () => getCurrentUserId() === userId
    runInBackground('[offline-transcription] a direct transcription', async () => {
      const { result } = await transcribe(request, (event) => {
        // The conversion steps carry no `jobId`, so this check lets only the service's own events
        // through to the window.
        if ('jobId' in event && isOwnerHere()) broadcast(directTranscription.onProgress, event)
      })
      if (isOwnerHere()) broadcast(directTranscription.onComplete, result)
    })
  }

  // A model that isn't ready, a missing clip and a failed transcription come back as `ok: false`
  // with a text. `elapsedMs` is there only if the transcription was tried.
  async function testModel(modelId: string): Promise<ModelTestResult> {
    const modelPath = getReadyModelPath(db, modelId)
    const audioPath = getSamplePath()
    if (!modelPath) return { ok: false, error: `model ${modelId} is not ready on disk` }
    if (!existsSync(audioPath)) return { ok: false, error: `KVX fixture not found at ${audioPath}` }
    const startedAt = performance.now()
    try {
      const { result } = await transcribe({ audioPath, sttModelId: modelId, language: 'en' }, () => {})
      const text = result.segments.map((segment) => segment.text).join(' ')
      return { ok: true, text: text.trim(), elapsedMs: Math.round(performance.now() - startedAt), audioPath, modelPath }
    } catch (error) {
      return { ok: false, error: errorMessage(error), elapsedMs: Math.round(performance.now() - startedAt) }
    }
  }

  const stopServing = serve(directTranscription, {
    start: {
      args: [schemas.directRequest],
      run: (page, request) => {
        // `accepted` says no more than that the work was started. The text follows later through
        // `onComplete`.
        start({ ...request, audioPath: requireSourcePath(page, request.audioPath) })
        return { accepted: true }
      },
    },
    testFixture: { args: [schemas.modelTest], run: (_page, { modelId }) => testModel(modelId) },
  })
  // Requests are shut off first, so that none can start on a signal that is about to be aborted.
  return () => {
    stopServing()
    stopped.abort()
  }
}
