/** How the captions window looks. The main process stores it, and the window's page changes it. */

import { clamp } from '../clamp'
import { isRecord } from '../json'
import type { CaptionSettings } from './frame'

export const CAPTION_FONT_PX_MIN = 14
export const CAPTION_FONT_PX_MAX = 160
export const CAPTION_FONT_PX_STEP = 2
export const CAPTION_OPACITY_MIN = 0.4
export const CAPTION_OPACITY_MAX = 1
export const CAPTION_FLOWS = ['words', 'lines'] as const
export const CAPTION_LINE_HEIGHT = 1.3
/** Above the first line and below the last, in pixels. */
export const CAPTION_PADDING_Y = 16

const DEFAULTS: CaptionSettings = { fontPx: 36, opacity: 0.88, theme: 'dark', flow: 'words' }

/** Older versions stored one of four steps. */
export const LEGACY_CAPTION_FONT_PX: Readonly<Record<string, number>> = { s: 14, m: 24, l: 36, xl: 48 }

export function parseCaptionSettings(value: unknown): CaptionSettings {
  const { fontPx, size, opacity, theme, flow } = isRecord(value) ? value : {}
  const legacyFontPx = typeof size === 'string' && Object.hasOwn(LEGACY_CAPTION_FONT_PX, size)
  return {
    fontPx: isFiniteNumber(fontPx)
      ? clampCaptionFontPx(fontPx)
      : (legacyFontPx && LEGACY_CAPTION_FONT_PX[size]) || DEFAULTS.fontPx,
    opacity: isFiniteNumber(opacity)
      ? Math.round(clamp(opacity, CAPTION_OPACITY_MIN, CAPTION_OPACITY_MAX) * 100) / 100
      : DEFAULTS.opacity,
    theme: theme === 'light' || theme === 'dark' ? theme : DEFAULTS.theme,
    flow: CAPTION_FLOWS.find((known) => known === flow) ?? DEFAULTS.flow,
  }
}

/** The nearest size that the buttons reach. */
function clampCaptionFontPx(fontPx: number): number {
  const steps = Math.round((fontPx - CAPTION_FONT_PX_MIN) / CAPTION_FONT_PX_STEP)
  return clamp(CAPTION_FONT_PX_MIN + steps * CAPTION_FONT_PX_STEP, CAPTION_FONT_PX_MIN, CAPTION_FONT_PX_MAX)
}

/** The window height that holds so many lines. */
export function captionHeightFor(lines: number, fontPx: number): number {
  return Math.ceil(lines * fontPx * CAPTION_LINE_HEIGHT + 2 * CAPTION_PADDING_Y)
}

/** How many lines a window of this height shows, at least one. */
export function captionLinesFor(height: number, fontPx: number): number {
  return Math.max(1, Math.floor((height - 2 * CAPTION_PADDING_Y) / (fontPx * CAPTION_LINE_HEIGHT)))
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value)
}
