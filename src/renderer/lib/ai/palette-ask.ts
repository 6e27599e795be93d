/** The search palette offers a question to the meeting's Ask bar before it opens a page of its own. */
import type { Unsubscribe } from '@shared/events'

const PALETTE_ASK_EVENT = 'quorvel:palette-ask'

declare global {
  interface WindowEventMap {
    [PALETTE_ASK_EVENT]: CustomEvent<{ question: string; taken: boolean }>
  }
}

/** Returns whether somebody took the question. */
export function dispatchPaletteAsk(question: string): boolean {
  const detail = { question, taken: false }
  window.dispatchEvent(new CustomEvent(PALETTE_ASK_EVENT, { detail }))
  return detail.taken
}

/** Of several takers only the first gets a question. */
export function onPaletteAsk(take: (question: string) => void): Unsubscribe {
  const listener = ({ detail }: WindowEventMap[typeof PALETTE_ASK_EVENT]) => {
    if (detail.taken) return
    detail.taken = true
    take(detail.question)
  }
  window.addEventListener(PALETTE_ASK_EVENT, listener)
  return () => window.removeEventListener(PALETTE_ASK_EVENT, listener)
}
