/** The single keys that move a player from anywhere on its page. */
import { isComposing } from '@renderer/lib/keys'
import type { Seconds } from '@shared/time/durations'

const STEP: Seconds = 5
const TYPED_INTO =
  'input, textarea, select, [contenteditable=""], [contenteditable="true"], [role=textbox], [role=combobox]'
/** Controls that have a use of their own for the space bar or the arrow keys. */
const USES_KEY =
  'button, a, summary, audio, video, [role=slider], [role=tab], [role=radio], [role=option], [role^=menuitem]'
const OPEN_OVERLAY = ':is([role=dialog], [role=alertdialog], [role=menu], [role=listbox])[data-state=open]'

export interface PlayerKeys {
  canPlay(): boolean
  onPlayPause(): void
  onSeekBy(seconds: Seconds): void
}

/** Whether a key without Ctrl is free to be a shortcut of the page. */
export function isFreeKey(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey || isComposing(event)) return false
  const { target } = event
  if (target instanceof HTMLElement && (target.isContentEditable || target.closest(TYPED_INTO))) return false
  return !document.querySelector(OPEN_OVERLAY)
}

/** What a free key does to the player: Space plays or pauses, the arrow keys seek. */
export function playerKeyAction(event: KeyboardEvent, keys: PlayerKeys): (() => void) | undefined {
  const isTaken = event.target instanceof Element && event.target.closest(USES_KEY)
  if (isTaken || !keys.canPlay()) return undefined
  if (event.key === ' ') return keys.onPlayPause
  if (event.key === 'ArrowLeft') return () => keys.onSeekBy(-STEP)
  return event.key === 'ArrowRight' ? () => keys.onSeekBy(STEP) : undefined
}
