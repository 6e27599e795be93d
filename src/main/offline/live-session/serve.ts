import { offlineStreaming } from '@bridge/namespaces/offline/streaming'
import * as schemas from '@bridge/schemas/live-session'
import { combineStops } from '@main/lifecycle'
import type { LiveSpeakerService } from '@main/offline/speakers/live/service'
import { valueOr } from '@main/replies'
import { serve, withFailureReply } from '@main/serve'
import { safeSend } from '@main/window/push'
import { errorMessage } from '@shared/errors'
import type { Listenable, Unsubscribe } from '@shared/events'
import type { LiveTranscriptionEvents, WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import { refusal } from '@shared/results'
import type { LiveEngines } from './engines'
import type { LiveSessions } from './live-sessions'
import type { LiveRecordingSaver } from './save/saver'

export function serveLiveSessions(
  sessions: LiveSessions,
  engines: LiveEngines,
  saver: LiveRecordingSaver,
): Unsubscribe {
  return serve(offlineStreaming, {
    prewarm: {
      args: [schemas.prewarmRequest],
      run: valueOr({ ok: false, reason: 'failed' }, (_, { sttModelId }) => sessions.prewarm(sttModelId)),
    },
    cancelPrewarm: () => engines.cancelPrewarm(),
    start: {
      args: [schemas.startRequest],
      run: withFailureReply(
        (page, request) => sessions.start(page, request),
        (error) => refusal('START_FAILED', errorMessage(error)),
      ),
    },
    sendPcm: {
      args: [schemas.frame],
      run: valueOr({ ok: false }, (_, { sessionId, pcm }) => {
        sessions.pushPcm(sessionId, pcm)
        return { ok: true }
      }),
    },
    setPreviewLive: {
      args: [schemas.previewRequest],
      run: valueOr({ ok: false }, (_, { sessionId, live }) => ({ ok: engines.setPreviewLive(sessionId, live) })),
    },
    stop: {
      args: [schemas.session],
      run: withFailureReply(async (_, { sessionId }) => ({ ok: true, ...(await sessions.stop(sessionId)) }), failure),
    },
    cancel: {
      args: [schemas.session],
      run: withFailureReply((_, { sessionId }) => sessions.cancel(sessionId).then(() => ({ ok: true })), failure),
    },
    release: withFailureReply(async (page) => ({ ok: true, released: await sessions.release(page) }), failure),
    persist: {
      args: [schemas.persistRequest],
      run: withFailureReply(
        (_, request) => saver.persistLiveLocalRecording(request, sessions.memory.recall(request.sessionId)),
        (error) => ({ ...refusal('WRITE_FAILED', errorMessage(error)), enqueued: false, hasAudio: false }),
      ),
    },
  })
}

/** Sends an engine's events to the page whose session they belong to. */
export function pushLiveEvents(
  engine: Listenable<LiveTranscriptionEvents>,
  sessions: LiveSessions,
  speakers?: LiveSpeakerService,
): Unsubscribe {
  const pageOf = ({ sessionId }: { sessionId: string }) => sessions.pageOf(sessionId)
  const sendTurn = (turn: WhisperStreamingTurnEvent) => safeSend(pageOf(turn), offlineStreaming.onTurn, turn)
  return combineStops(
    engine.on('begin', (event) => safeSend(pageOf(event), offlineStreaming.onBegin, event)),
    engine.on('turn', (turn) => (speakers ? speakers.annotate(turn, sendTurn) : sendTurn(turn))),
    engine.on('termination', (event) => safeSend(pageOf(event), offlineStreaming.onTermination, event)),
    engine.on('pace', (event) => safeSend(pageOf(event), offlineStreaming.onPace, event)),
    engine.on('error', (event) => safeSend(pageOf(event), offlineStreaming.onError, event)),
  )
}

function failure(error: unknown) {
  return { ok: false, error: errorMessage(error) } as const
}
