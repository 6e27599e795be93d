import { useOwnWidth } from '@renderer/components/ui/use-own-width'

/** The colours of the charts, which follow the look. */
export const CHART = {
  accent: 'var(--qv-acc)',
  /** A small share beside the accent. */
  accentSoft: 'color-mix(in srgb, var(--qv-acc) 35%, var(--qv-card))',
  ai: 'var(--qv-ai)',
  ok: 'var(--qv-ok)',
  blue: 'var(--qv-c-blue)',
  amber: 'var(--qv-c-amber)',
  rose: 'var(--qv-c-rose)',
  lime: 'var(--qv-c-lime)',
  emerald: 'var(--qv-c-emerald)',
  slate: 'var(--qv-c-slate)',
  /** Tracks, empty days and days still to come. */
  track: 'var(--qv-fill)',
  grid: 'var(--qv-line)',
  baseline: 'var(--qv-line2)',
  text: 'var(--qv-tx)',
  muted: 'var(--qv-tx3)',
  /** The ring around a point, which cuts it out of its line. */
  cut: 'var(--qv-card)',
} as const

/** A chart is drawn as wide as its container, so that text and strokes are never stretched. */
export function useChartWidth(fallback = 640) {
  const { width, ref } = useOwnWidth()
  return { width: width || fallback, ref }
}
