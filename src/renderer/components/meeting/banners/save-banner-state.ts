import type { SaveEvent } from '@renderer/meeting/save/events'
import { classifyUploadFailed } from '@renderer/meeting/save/outcome'

type Phase =
  /** `stuck`: no event has come for a long time, and the save still runs. */
  | { phase: 'hidden' | 'uploading' | 'offline' | 'stuck' | 'notes' | 'saved' | 'nothing-recorded' | 'no-words' }
  /** `attempt` is the one that failed. */
  | { phase: 'retrying'; attempt: number; nextAttemptAt: number }
  | { phase: 'upload-failed'; error: string }

export type SaveBannerState = Phase & { sessionId: string }

export const INITIAL_STATE: SaveBannerState = { phase: 'hidden', sessionId: '' }

/** The banner follows the save that spoke last, but another save's progress never hides a failure. */
export function nextBannerState(state: SaveBannerState, event: SaveEvent): SaveBannerState {
  const { sessionId } = event
  const next = phaseAfter(event, state)
  if (!next) return state
  const hidesFailure = sessionId !== state.sessionId && waitsForPerson(state) && !waitsForPerson(next)
  return hidesFailure ? state : { ...next, sessionId }
}

function waitsForPerson({ phase }: Phase): boolean {
  return phase === 'upload-failed' || phase === 'no-words'
}

function phaseAfter(event: SaveEvent, state: SaveBannerState): Phase | null {
  switch (event.type) {
    case 'upload-start':
      return { phase: 'uploading' }
    case 'upload-retry':
      if (event.isOffline) return { phase: 'offline' }
      return { phase: 'retrying', attempt: event.attempt, nextAttemptAt: event.nextAttemptAt }
    case 'upload-complete':
      if (!event.nothingSaved) return { phase: 'saved' }
      return { phase: event.nothingSaved === 'EMPTY_AUDIO' ? 'nothing-recorded' : 'no-words' }
    case 'upload-failed':
      return phaseOfFailure(event.error)
    case 'upload-stored':
    case 'audio-demoted':
      return { phase: 'hidden' }
    case 'enhance-start':
      return { phase: 'notes' }
    case 'recovery-complete':
      return event.sessionId === state.sessionId && waitsForPerson(state) ? { phase: 'hidden' } : null
    case 'pipeline-complete':
      if (event.sessionId !== state.sessionId) return null
      if (state.phase === 'notes') return { phase: 'saved' }
      // A save that was discarded ends without an outcome.
      return ['uploading', 'offline', 'retrying', 'stuck'].includes(state.phase) ? { phase: 'hidden' } : null
    default:
      return null
  }
}

function phaseOfFailure(error: string): Phase {
  const outcome = classifyUploadFailed(error)
  if (outcome === 'failed') return { phase: 'upload-failed', error }
  return { phase: outcome === 'nothing-recorded' ? outcome : 'hidden' }
}
