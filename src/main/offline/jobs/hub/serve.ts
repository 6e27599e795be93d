/*
 * Connects the pages' calls to the code that carries them out, checking the arguments against
 * schemas first. Requests for a transcription go through `orRefusal`, so that a page gets a reply
 * with a code instead of a thrown error; calls on spools are passed on without it. When the engine
 * could not start, `serveUnavailableHub` answers the same request channel in place of
 * `serveHubRequests`, and also stands in for the queue.
 */
import { hubRequests, hubSpool } from '@bridge/namespaces/offline/hub'
import { transcriptionQueue } from '@bridge/namespaces/offline/queue'
import { bytes, id } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/transcription-jobs'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { combineStops } from '@main/lifecycle'
import { AUDIO_PROBLEMS } from '@main/offline/transcribe/audio/problems'
import { type Run, serve, withFailureReply } from '@main/serve'
import { requireUserId } from '@main/session'
import { writeLog } from '@node/log'
import { errorCode, errorMessage, isDiskFull } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { type IpcFailure, refusal } from '@shared/results'
import * as z from 'zod'
import type { HubRequests } from './requests'
import type { CloudImportSpools } from './spool'

/**
 * The handlers differ in whether they pass on `page`: picking by path and by dialog need to know
 * which page asked, the others do not.
 */
export function serveHubRequests(requests: HubRequests): Unsubscribe {
  return serve(hubRequests, {
    transcribeFile: {
      args: [schemas.fileRequest],
      run: orRefusal((page, file) => requests.transcribeFile(page, file)),
    },
    transcribeSocialUrl: { args: [schemas.linkRequest], run: orRefusal((_, link) => requests.transcribeLink(link)) },
    transcribeCloudSpool: {
      args: [schemas.spoolRequest],
      run: orRefusal((_, spool) => requests.transcribeSpool(spool)),
    },
    transcribeOfflineTabTest: { args: [schemas.sampleTest], run: orRefusal((_, test) => requests.testSample(test)) },
    transcribeOfflineTabPickFile: {
      args: [schemas.fileTest],
      run: orRefusal((page, test) => requests.testPickedFile(page, test)),
    },
    transcribeOfflineTabRecord: {
      args: [schemas.recordingTest],
      run: orRefusal((_, test) => requests.testRecording(test)),
    },
  })
}

export function serveSpools(spools: CloudImportSpools): Unsubscribe {
  return serve(hubSpool, {
    cloudSpoolBegin: { args: [z.string().optional()], run: (_, hint) => spools.begin(requireUserId(), hint) },
    cloudSpoolAppend: {
      args: [id, bytes],
      // The user is looked up again for each part, so a spool begun by one user rejects parts that
      // arrive after another has signed in.
      run: (_, spoolId, part) => spools.append(requireUserId(), spoolId, part),
    },
    cloudSpoolAbort: { args: [id], run: (_, spoolId) => spools.abort(requireUserId(), spoolId) },
  })
}

/** For a session in which local transcription could not start: every request is refused with the reason. */
export function serveUnavailableHub(reason: string): Unsubscribe {
  const message = `Local transcription could not start on this computer. Restart Quorvel to try again. Details: ${reason}`
  const refuse = () => refusal('LOCAL_ENGINE_UNAVAILABLE', message)
  // Accepts any argument, so that a malformed request also gets the reason and not a complaint
  // about its form.
  const unavailable = { args: [z.any()] satisfies [z.ZodType], run: refuse }
  const report = {
    message: 'offline hub IPC registered in unavailable mode',
    level: 'error',
    data: { reason },
  } as const
  addBreadcrumb({ category: 'offline_engine_init', ...report })
  writeLog(
    'error',
    '[Main] offline:hub IPC registered in UNAVAILABLE mode -- local transcription is off for this session. Reason:',
    reason,
  )
  // The queue is served as empty, so that a page which lists or cancels jobs gets an ordinary
  // answer. One stop function ends both services.
  return combineStops(
    serve(hubRequests, {
      transcribeFile: unavailable,
      transcribeSocialUrl: unavailable,
      transcribeCloudSpool: unavailable,
      transcribeOfflineTabTest: unavailable,
      transcribeOfflineTabPickFile: unavailable,
      transcribeOfflineTabRecord: unavailable,
    }),
    serve(transcriptionQueue, { list: () => [], cancelAll: () => ({ cancelled: 0 }) }),
  )
}

/** Every failure becomes a refusal that keeps its code. */
function orRefusal<Args extends unknown[], Reply>(
  run: Run<Args, NoInfer<Reply> | IpcFailure<string>>,
): Run<Args, Reply | IpcFailure<string>> {
  return withFailureReply<Args, Reply | IpcFailure<string>>(run, (error) => {
    // Comes before the code is read, so that a full disk is reported under one code and with a
    // sentence meant for people, not with the system's own message.
    if (isDiskFull(error)) return refusal('DISK_FULL', AUDIO_PROBLEMS.DISK_FULL)
    // An error without a code is reported as WRITE_FAILED. BAD_INPUT is the one code that is
    // renamed, to the INVALID_INPUT that `testRecording` also replies with; others pass through
    // with their message.
    const code = errorCode(error) ?? 'WRITE_FAILED'
    return refusal(code === 'BAD_INPUT' ? 'INVALID_INPUT' : code, errorMessage(error))
  })
}
