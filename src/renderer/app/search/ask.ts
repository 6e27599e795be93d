/** Where a question goes that is asked from the palette: to what lies behind it. */
import { isUnder } from '@renderer/lib/navigation/paths'
import { isRecord } from '@shared/json'

type AskTarget = 'meeting' | 'recording' | 'library'

interface PlaceBehind {
  pathname: string
  search: string
  state: unknown
}

type AskPlan = { kind: 'event' } | { kind: 'navigate'; to: string; state: object; replace: boolean }

export function askTargetFor({ pathname }: Pick<PlaceBehind, 'pathname'>): AskTarget {
  if (isUnder(pathname, '/meeting-notes')) return 'meeting'
  return /^\/(transcripts|transcript\/local)\/[^/]/.test(pathname) ? 'recording' : 'library'
}

export function planAsk(askQuestion: string, place: PlaceBehind): AskPlan {
  const target = askTargetFor(place)
  if (target === 'meeting') return { kind: 'event' }
  if (target === 'library') return { kind: 'navigate', to: '/ask', state: { askQuestion }, replace: false }
  // The reader would open at that moment again.
  const { startTime: _opened, ...state } = isRecord(place.state) ? place.state : {}
  return { kind: 'navigate', to: place.pathname + place.search, state: { ...state, askQuestion }, replace: true }
}
