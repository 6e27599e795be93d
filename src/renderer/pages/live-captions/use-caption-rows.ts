import { logFailure } from '@renderer/lib/desktop'
import type { CaptionSettings, CaptionSpeaker, LiveCaptionFrame } from '@shared/captions/frame'
import { type CaptionLayoutState, type CaptionRow, layoutCaptionRows } from '@shared/captions/layout'
import { type CaptionPhraseState, revealCaptionPhrases } from '@shared/captions/phrases'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'

export const CAPTION_WEIGHT = 500
export const NAME_WEIGHT = 650
export const NAME_SIZE = 0.85
/** After the name, in its own size. */
export const NAME_GAP = 0.4
/** A long name is cut, so that the words have room at every text size. */
export const LARGEST_NAME_SHARE = 0.4

const CHARACTER_WIDTH = 0.56
const MAX_CACHED_WIDTHS = 2000

interface CaptionRowsInput {
  frame: LiveCaptionFrame | null
  /** Of a row's text, in pixels. */
  width: number
  settings: CaptionSettings
  hasSpeakers: boolean
  nameOf(speaker: CaptionSpeaker): string
}

/** All rows of the frame. They are laid out again when a word that is held back or kept has had its time. */
export function useCaptionRows({ frame, width, settings, hasSpeakers, nameOf }: CaptionRowsInput): CaptionRow[] {
  const { fontPx, flow } = settings
  const font = useFont()
  const [rows, setRows] = useState<CaptionRow[]>([])
  const layout = useRef<CaptionLayoutState>(null)
  const phrases = useRef<CaptionPhraseState>(null)

  useLayoutEffect(() => {
    const measure = makeMeasure(`${CAPTION_WEIGHT} ${fontPx}px ${font.family}`, fontPx)
    const measureName = makeMeasure(`${NAME_WEIGHT} ${fontPx * NAME_SIZE}px ${font.family}`, fontPx * NAME_SIZE)
    let timer: ReturnType<typeof setTimeout> | undefined

    function indent({ speaker }: { speaker?: CaptionSpeaker }, index: number): number {
      if (!hasSpeakers || !speaker || frame?.lines[index - 1]?.speaker?.label === speaker.label) return 0
      const nameWidth = Math.min(measureName(nameOf(speaker)), width * LARGEST_NAME_SHARE)
      return nameWidth + fontPx * NAME_SIZE * NAME_GAP
    }

    function layOut(): void {
      const now = performance.now()
      const signature = [width, fontPx, font.family, font.loads, hasSpeakers].join('|')
      const laidOut = layoutCaptionRows(layout.current, frame, { width, measure, signature, now, indent })
      const revealed = flow === 'lines' ? revealCaptionPhrases(phrases.current, laidOut.rows, now) : null
      layout.current = laidOut
      phrases.current = revealed?.state ?? null
      setRows(revealed?.rows ?? laidOut.rows)
      const rechecks = [laidOut.recheckAt, revealed?.recheckAt].filter((time) => time != null)
      if (rechecks.length > 0) timer = setTimeout(layOut, Math.max(1, Math.min(...rechecks) - now))
    }
    layOut()
    return () => clearTimeout(timer)
  }, [frame, width, fontPx, flow, font, hasSpeakers, nameOf])

  return rows
}

const measures = new Map<string, (text: string) => number>()

/** Each script has a font file of its own. All are loaded at once: one that came with its first letters would wrap anew what is being read. */
function useFont() {
  const [font, setFont] = useState(() => ({
    family: getComputedStyle(document.body).fontFamily || 'sans-serif',
    loads: 0,
  }))
  useEffect(() => {
    function measureAgain(): void {
      measures.clear()
      setFont(({ family, loads }) => ({ family, loads: loads + 1 }))
    }
    document.fonts.addEventListener('loadingdone', measureAgain)
    for (const font of document.fonts) font.load().catch(logFailure('[LiveCaptions] a font was not loaded:'))
    return () => document.fonts.removeEventListener('loadingdone', measureAgain)
  }, [])
  return font
}

/** The width of a text in this font. A window uses few fonts, so each keeps its cache. */
function makeMeasure(font: string, fallbackPx: number): (text: string) => number {
  const known = measures.get(font)
  if (known) return known
  const context = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  if (context) context.font = font
  const widths = new Map<string, number>()
  const measure = (text: string) => {
    const cached = widths.get(text)
    if (cached !== undefined) return cached
    if (widths.size >= MAX_CACHED_WIDTHS) widths.clear()
    const width = context?.measureText(text).width ?? text.length * fallbackPx * CHARACTER_WIDTH
    widths.set(text, width)
    return width
  }
  measures.set(font, measure)
  return measure
}
