import { setTimeout as sleep } from 'node:timers/promises'
import { becomesTrueWithin } from '@node/waiting'
import { SECOND } from '@shared/time/durations'
import type { X11Window } from '../x11/window'

const FOCUS_TIMEOUT_MS = SECOND
const OPEN_TIMEOUT_MS = 5 * SECOND
const CHOICE_TIMEOUT_MS = 3 * SECOND
/** On a busy computer the picker opens before it has a list, and then takes the keys for something else. */
const ATTEMPT_DELAYS_MS = [100, SECOND, 5 * SECOND]
const KEYSYM = { tab: 0xff09, return: 0xff0d, escape: 0xff1b, left: 0xff51 }
const SHIFT = 1

/** The window of a page that captures. */
export interface CapturingWindow {
  x11: X11Window | null
  /** As the page itself sees it. */
  hasFocus(): Promise<boolean>
}

/**
 * The browser picks the only screen by itself. Of several it lets the person choose, in a picker that is drawn inside
 * the page's window and takes that window's keys, so we press them. `open` opens it, and resolves with whether the
 * wanted screen was chosen. So does this function.
 */
export async function pickScreen(
  { x11, hasFocus }: CapturingWindow & { x11: X11Window },
  screen: { position: number; count: number },
  open: () => Promise<boolean>,
): Promise<boolean> {
  // The picker is there once it has taken the focus from the page. That may have none: the person works elsewhere.
  const isFocused = await x11.hasInputFocus()
  if (!isFocused) x11.pretendFocus(true)
  try {
    for (const delayMs of ATTEMPT_DELAYS_MS) {
      if (!(await becomesTrueWithin(FOCUS_TIMEOUT_MS, hasFocus))) return false
      let isClosed = false
      const choice = open().finally(() => {
        isClosed = true
      })
      const isGone = async () => isClosed || (await hasFocus())
      if (await becomesTrueWithin(OPEN_TIMEOUT_MS, async () => isClosed || !(await hasFocus()))) {
        await sleep(delayMs)
        await pressKeys(x11, screen)
        if (!(await becomesTrueWithin(CHOICE_TIMEOUT_MS, isGone))) await x11.pressKey(KEYSYM.escape)
      }
      if (await choice) return true
    }
    return false
  } finally {
    if (!isFocused && !(await x11.hasInputFocus())) x11.pretendFocus(false)
  }
}

/** From the first button back to the last screen, and from there to the wanted one. */
async function pressKeys(x11: X11Window, { position, count }: { position: number; count: number }): Promise<void> {
  await x11.pressKey(KEYSYM.tab, SHIFT)
  for (let at = count - 1; at > position; at--) await x11.pressKey(KEYSYM.left)
  await x11.pressKey(KEYSYM.return)
}
