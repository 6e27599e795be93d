import { isRecord, parseJson } from '@shared/json'

export interface LivePanelLayout {
  /** Notes and Ask as two tabs, or one above the other. */
  mode: 'tabs' | 'split'
  /** In pixels; null for the default. */
  width: number | null
  /** The notes' share of the panel's height; null for the default. */
  split: number | null
}

export type LivePanelTab = 'notes' | 'ask'

export const DEFAULT_LIVE_PANEL_LAYOUT: LivePanelLayout = { mode: 'tabs', width: null, split: null }

export const LIVE_PANEL_MIN_PX = 320
export const LIVE_PANEL_KEY_STEP_PX = 16
export const LIVE_SPLIT_MIN = 0.2
export const LIVE_SPLIT_MAX = 0.8
export const LIVE_SPLIT_DEFAULT = 0.55
export const LIVE_SPLIT_KEY_STEP = 0.05
export const LIVE_THREE_COLUMN_GAP_PX = 40

const DEFAULT_PANEL_SHARE = 0.46
const TRANSCRIPT_MIN_PX = 360
const WIDE_ROW_PX = 1120
const THREE_COLUMNS_PX = 2200
const THREE_COLUMNS_MAX_PX = 2880

export function parseLivePanelLayout(text: string | null): LivePanelLayout | null {
  const stored = parseJson(text)
  if (!isRecord(stored)) return null
  return {
    mode: stored.mode === 'split' ? 'split' : 'tabs',
    width: isPositive(stored.width) ? stored.width : null,
    split: isPositive(stored.split) ? clampLiveSplit(stored.split) : null,
  }
}

/** The default width for null. */
export function clampLivePanelWidth(width: number | null, rowWidth: number): number {
  const wished = width ?? rowWidth * DEFAULT_PANEL_SHARE
  return Math.round(Math.max(LIVE_PANEL_MIN_PX, Math.min(wished, rowWidth - TRANSCRIPT_MIN_PX)))
}

export function clampLiveSplit(split: number): number {
  return Math.round(Math.min(LIVE_SPLIT_MAX, Math.max(LIVE_SPLIT_MIN, split)) * 100) / 100
}

/** The panel stands beside the transcript, and not under it. */
export function livePanelWide(rowWidth: number): boolean {
  return rowWidth >= WIDE_ROW_PX
}

export function liveThreeColumns(bodyWidth: number): boolean {
  return bodyWidth >= THREE_COLUMNS_PX
}

/** In the ratio 3 : 2 : 2. */
export function liveThreeColumnWidths(bodyWidth: number): { transcript: number; notes: number; ask: number } {
  const rest = Math.min(bodyWidth, THREE_COLUMNS_MAX_PX) - 2 * LIVE_THREE_COLUMN_GAP_PX
  const pane = Math.round((rest * 2) / 7)
  return { transcript: rest - 2 * pane, notes: pane, ask: pane }
}

function isPositive(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}
