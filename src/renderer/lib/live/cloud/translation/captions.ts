import type { CaptionSegment } from '../../caption-feed'

/** The translation takes the place of the spoken line, or follows it. */
export type TranslationDisplay = 'replace' | 'under'

/** Translated text by turn order. */
export type Translations = Readonly<Record<number, string>>

export function withCaptionTranslations(
  segments: CaptionSegment[],
  translations: Translations,
  mode: TranslationDisplay,
): CaptionSegment[] {
  return segments.flatMap((segment) => {
    const { turnOrder, turnId, ...line } = segment
    const text = turnOrder === undefined ? undefined : translations[turnOrder]
    if (!text) return segment
    if (mode === 'replace') return { ...segment, text }
    const lineId = line.lineId ?? (turnId ? `t:${turnId}` : `o:${turnOrder}`)
    return [segment, { ...line, text, lineId: `${lineId}:tr` }]
  })
}
