/** Zoom by keys and wheel, in half levels; 0 is 100 % and each whole level is a fifth more. */

import { runInBackground } from '@main/background'
import { setSetting } from '@main/database/settings'
import type { Platform } from '@shared/launch-values'
import type { KeyChord, ShellPage } from '@shell/api'
import { readSettingOrNone } from '../read-setting'

type ZoomAction = 'in' | 'out' | 'reset'

const MIN_ZOOM_LEVEL = -3
const MAX_ZOOM_LEVEL = 4

const ZOOM_LEVEL_SETTING_KEY = 'zoom_level'
const STEP = 0.5
const KEYS: Record<ZoomAction, KeyChord[]> = {
  in: [{ key: '+' }, { key: '=' }],
  out: [{ key: '-' }, { key: '_' }],
  reset: [{ key: '0', code: 'Digit0' }],
}

export function attachZoomControls(page: ShellPage, platform: Platform): void {
  let level = parseZoomLevel(readSettingOrNone(ZOOM_LEVEL_SETTING_KEY, 'the zoom level'))
  // Level 2 gives a factor of 1.44, and level -1 about 0.83.
  const show = () => page.setZoomFactor(1.2 ** level)
  const apply = (action: ZoomAction) => {
    // The new level is kept and shown before the save starts, so the next key press counts from it
    // even while the save is still running.
    level = nextZoomLevel(level, action)
    show()
    runInBackground('[Zoom] save', () => setSetting(ZOOM_LEVEL_SETTING_KEY, `${level}`))
  }

  for (const action of ['in', 'out', 'reset'] as const) {
    page.interceptKeys(chordsOf(action, platform), () => apply(action))
  }
  page.on('zoom-requested', apply)
  // The stored level first reaches the page here, and each later load gets the current level
  // again.
  page.on('load-finished', show)
}

function nextZoomLevel(level: number, action: ZoomAction): number {
  if (action === 'reset') return 0
  // A level between two steps is rounded to a half first: 1.3 becomes 1.5, and zooming in gives 2.
  // The clamp after the step keeps 4 at 4.
  const onGrid = Math.round(clampZoomLevel(level) / STEP) * STEP
  return clampZoomLevel(onGrid + (action === 'in' ? STEP : -STEP))
}

function parseZoomLevel(text: string | null): number {
  // `Number(null)` is 0, so a missing setting means 100 %.
  return clampZoomLevel(Number(text))
}

function clampZoomLevel(level: number): number {
  // NaN and the infinities become 0, not the nearest limit.
  return Number.isFinite(level) ? Math.min(MAX_ZOOM_LEVEL, Math.max(MIN_ZOOM_LEVEL, level)) : 0
}

/** With and without Shift, which many keyboard layouts need for these keys. */
function chordsOf(action: ZoomAction, platform: Platform): KeyChord[] {
  const modifier = platform === 'darwin' ? { meta: true } : { control: true }
  return KEYS[action].flatMap((key) => [
    { ...key, ...modifier },
    { ...key, ...modifier, shift: true },
  ])
}
