/** The slides of a recap deck, as `GET /transcripts/:id/export?format=pptx&outline=true` lists them. */
import type { Seconds } from '../../time/durations'

export interface SlideScreenshot {
  width: number
  height: number
  timestampSeconds: Seconds
  /** In the language of the deck. English without it. */
  caption?: string
}

export type RecapSlide =
  | { kind: 'title'; title: string; meta: string[]; attendees: string[] }
  | { kind: 'bullets'; section: string; title: string; bullets: string[] }
  | { kind: 'chapter'; title: string; kicker?: string; bullets: string[]; screenshot?: SlideScreenshot }
  | { kind: 'topics'; title: string; topics: string[]; footnote?: string }
