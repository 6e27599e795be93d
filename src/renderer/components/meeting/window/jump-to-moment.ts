import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { type Milliseconds, type Seconds, toMilliseconds } from '@shared/time/durations'

const HIGHLIGHT_MS = 1200

/** Scrolls the live transcript to the turn that begins nearest to that time. */
export function jumpToMoment(time: Seconds, showTranscript: () => void): void {
  const index = nearestTurnIndex(useMeetingStore.getState().transcriptTurns, toMilliseconds(time))
  if (index < 0) return
  showTranscript()
  requestAnimationFrame(() => {
    const turn = document.querySelector(`[data-turn-index="${index}"]`)
    const isMotionReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
    turn?.scrollIntoView({ block: 'center', behavior: isMotionReduced ? 'instant' : 'smooth' })
    turn?.setAttribute('data-highlight', '')
    setTimeout(() => turn?.removeAttribute('data-highlight'), HIGHLIGHT_MS)
  })
}

/** The earlier of two that are equally near, and -1 without turns. */
export function nearestTurnIndex(turns: readonly { startMs: Milliseconds }[], atMs: Milliseconds): number {
  const distances = turns.map(({ startMs }) => Math.abs(startMs - atMs))
  return distances.indexOf(distances.reduce((least, distance) => Math.min(least, distance), Number.POSITIVE_INFINITY))
}
