import type { PauseRequest } from '@bridge/namespaces/smart-pause'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { PauseEvent } from '@shared/cloud/live'
import { postPauseEvent } from './relay/requests'

export type PauseTrigger = PauseRequest['trigger']

interface PausedRecording {
  sessionId: string
  countTurns(): number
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

  const unsubscribe = desktop.smartPause.subscribe(({ state, streamingSessionId }) => {
    if (streamingSessionId !== sessionId) return
    if (state === 'AUTO_FINALIZED') recording.onAutoFinalize()
    if (state !== 'PAUSED_TERMINATED') return
    report('terminated')
    recording.onTerminate()
  })
  desktop.smartPause
    .start({ trigger, sessionId, streamingSessionId: sessionId })
    .catch(logFailure('[Recording] could not start the timers of the pause:'))
  report('paused')

  return {
    end(reason: 'resume' | 'stop'): void {
      unsubscribe()
      desktop.smartPause.resume().catch(logFailure('[Recording] could not end the timers of the pause:'))
      if (reason === 'resume') report('resumed')
    },
  }
}
