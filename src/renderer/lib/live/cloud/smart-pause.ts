import type { PauseRequest, SmartPauseSnapshot } from '@bridge/namespaces/smart-pause'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { PauseEvent } from '@shared/cloud/live'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { postPauseEvent } from './relay/requests'

export type PauseTrigger = PauseRequest['trigger']

interface PausedRecording {
  sessionId: string
  countTurns(): number
  /** Undefined while the pause is still short. */
  onEndKnown(endsAt: Milliseconds | undefined): void
  /** The pause has lasted so long that its stream is ended. */
  onTerminate(): void
  /** Nobody came back. */
  onAutoFinalize(): void
}

/** One pause of a cloud recording. Its timers run in the main process; call `end` on Resume and on Stop. */
export function startSmartPause(trigger: PauseTrigger, recording: PausedRecording) {
  const { sessionId } = recording
  const pauseStartTime = Date.now()
  const report = (state: PauseEvent['state']) =>
    void postPauseEvent(sessionId, {
      state,
      pauseDurationMs: Date.now() - pauseStartTime,
      preTerminateTurnCount: recording.countTurns(),
    })

  const start = () =>
    void desktop.smartPause
      .start({ trigger, sessionId, streamingSessionId: sessionId })
      .catch(logFailure('[Recording] could not start the timers of the pause:'))

  const unsubscribe = desktop.smartPause.subscribe((snapshot) => {
    const { state, streamingSessionId } = snapshot
    if (streamingSessionId !== sessionId) return
    recording.onEndKnown(endOfPause(snapshot))
    if (state === 'AUTO_FINALIZED') recording.onAutoFinalize()
    if (state !== 'PAUSED_TERMINATED') return
    report('terminated')
    recording.onTerminate()
  })
  start()
  report('paused')

  return {
    /** The person is still there, so the time of the pause begins anew. */
    async keep(): Promise<void> {
      const { state } = await desktop.smartPause.confirmStillThere()
      if (state === 'PAUSED_TERMINATED') start()
    },
    end(reason: 'resume' | 'stop'): void {
      unsubscribe()
      desktop.smartPause.resume().catch(logFailure('[Recording] could not end the timers of the pause:'))
      if (reason === 'resume') report('resumed')
    },
  }
}

/** When the recording is saved, unless somebody answers. */
function endOfPause({ state, pauseStartedAt, terminatedAt, settings }: SmartPauseSnapshot): Milliseconds | undefined {
  const untilSaveMs = settings.pausedTerminatedFinalizeMin * MINUTE
  if (terminatedAt) return terminatedAt + untilSaveMs
  if (state !== 'PAUSED_WAITING_CONFIRMATION' || !pauseStartedAt) return undefined
  return pauseStartedAt + settings.pausedIdleTerminateMin * MINUTE + untilSaveMs
}
