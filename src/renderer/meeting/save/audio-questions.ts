/** The saves that found no sound, and wait for the person to say what should become of them. */
import { MINUTE } from '@shared/time/durations'
import { create } from 'zustand'
import type { AudioDemotionChoice, AudioDemotionReason } from './events'
import { LOG_TAG } from './log'

const AUDIO_DEMOTION_TIMEOUT_MS = 10 * MINUTE

export interface AudioQuestion {
  sessionId: string
  title: string
  reason: AudioDemotionReason
  /** The person has asked for another search, which found nothing either. */
  isRepeated: boolean
}

type Pending = AudioQuestion & { resume(decision: AudioDemotionChoice | null): void }

/** Oldest first. */
export const useAudioQuestions = create<{ pendingAudioDecisions: Pending[] }>(() => ({ pendingAudioDecisions: [] }))

/** Resolves with null when no answer came in time, and when `signal` fires. */
export function askAboutAudio(question: AudioQuestion, signal: AbortSignal): Promise<AudioDemotionChoice | null> {
  return new Promise((resolve) => {
    const giveUp = () => pending.resume(null)
    const timer = setTimeout(giveUp, AUDIO_DEMOTION_TIMEOUT_MS)
    const pending: Pending = {
      ...question,
      resume(decision) {
        clearTimeout(timer)
        signal.removeEventListener('abort', giveUp)
        changePending((all) => all.filter((other) => other !== pending))
        resolve(decision)
      },
    }
    signal.addEventListener('abort', giveUp)
    changePending((all) => [...all, pending])
  })
}

export function confirmAudioDemotion(sessionId: string, decision: AudioDemotionChoice): void {
  const pending = useAudioQuestions.getState().pendingAudioDecisions.find((each) => each.sessionId === sessionId)
  if (pending) pending.resume(decision)
  else
    console.warn(
      `${LOG_TAG} confirmAudioDemotion: no pending decision for`,
      sessionId,
      '(already resolved or not active)',
    )
}

function changePending(change: (all: Pending[]) => Pending[]): void {
  useAudioQuestions.setState((state) => ({ pendingAudioDecisions: change(state.pendingAudioDecisions) }))
}
