import type { HistoryDirection } from '@bridge/namespaces/nav'

const BY_KEY: Record<string, HistoryDirection> = { '[': 'back', ']': 'forward' }
/** For keyboards that type a bracket with AltGr, or not at all. A Mac moves by words with these. */
const BY_KEY_WITH_ALT: Record<string, HistoryDirection> = { ArrowLeft: 'back', ArrowRight: 'forward' }
const BY_MOUSE_BUTTON: Record<number, HistoryDirection> = { 3: 'back', 4: 'forward' }

export function historyDirectionForKey(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>,
  isMac: boolean,
): HistoryDirection | null {
  if (event.altKey && !isMac && !event.ctrlKey && !event.metaKey && !event.shiftKey)
    return BY_KEY_WITH_ALT[event.key] ?? null
  const hasModifier = isMac ? event.metaKey : event.ctrlKey
  // Control with Alt is how many keyboards type a bracket.
  if (!hasModifier || event.shiftKey || (event.ctrlKey && event.altKey)) return null
  return BY_KEY[event.key] ?? null
}

export function historyDirectionForMouseButton(button: number): HistoryDirection | null {
  return BY_MOUSE_BUTTON[button] ?? null
}
