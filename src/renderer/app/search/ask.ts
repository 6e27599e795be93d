/** Where a question goes that is asked from the palette: to what lies behind it. */
import { isUnder } from '@renderer/lib/navigation/paths'
import { isRecord } from '@shared/json'

type AskTarget = 'meeting' | 'recording' | 'library'

interface PlaceBehind {
  pathname: string
  search: string
  state: unknown
}

export function askTargetFor({ pathname }: PlaceBehind): AskTarget {
  if (isUnder(pathname, '/meeting-notes')) return 'meeting'
  return /^\/(transcripts|transcript\/local)\/[^/]/.test(pathname) ? 'recording' : 'library'
}

/** Where to open the question. The Ask bar of a meeting is offered it first, by `dispatchPaletteAsk`. */
export function askAddress(askQuestion: string, place: PlaceBehind): { to: string; state: object; replace: boolean } {
  if (askTargetFor(place) !== 'recording') return { to: '/ask', state: { askQuestion }, replace: false }
  // The reader would open at that moment again.
  const { startTime: _opened, ...state } = isRecord(place.state) ? place.state : {}
  return { to: place.pathname + place.search, state: { ...state, askQuestion }, replace: true }
}
