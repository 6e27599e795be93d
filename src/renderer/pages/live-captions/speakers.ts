/*
 * Decides whether a frame's speakers are worth showing, and gives each a colour that can be read
 * on the theme. A colour is resolved to RGB, moved towards white or black until its contrast
 * suffices, then cached for later renders.
 */
import { cssColorToRgb, type Rgb } from '@renderer/lib/appearance'
import type { CaptionSettings, CaptionSpeaker, LiveCaptionFrame } from '@shared/captions/frame'
import { speakerColour } from '@shared/speakers/colours'

const OWN_COLOUR = 'var(--qv-acctx)'

const LEAST_CONTRAST = 4.5
const MAX_STEPS = 20
const STEP = 0.15

/** With live labels, as soon as somebody is known. Without them, a single voice without a name says nothing. */
export function captionShowsSpeakers(frame: LiveCaptionFrame | null): boolean {
  if (!frame) return false
  const speakers = frame.lines.flatMap(({ speaker }) => speaker ?? [])
  // Undefined means no live labels; null means live labels with nobody speaking now.
  if (frame.speakingNow !== undefined) return speakers.length > 0 || frame.speakingNow !== null
  return new Set(speakers.map(({ label }) => label)).size > 1 || speakers.some(({ name }) => name)
}

const colours = new Map<string, string>()

/** The colour that the speaker has in the transcript, with enough contrast. The page wears the theme's look. */
export function captionSpeakerColour({ label, you }: CaptionSpeaker, theme: CaptionSettings['theme']): string {
  // Your own voice leaves the label out, so it has one entry per theme whatever its label.
  const key = `${theme} ${you ? '' : label}`
  const known = colours.get(key)
  if (known) return known
  const resolved = resolveColour(you ? OWN_COLOUR : speakerColour(label))
  const colour = resolved ? readableOn(theme, resolved) : 'currentColor'
  colours.set(key, colour)
  return colour
}

export function readableOn(theme: CaptionSettings['theme'], colour: Rgb): string {
  const background = theme === 'dark' ? 0 : 1
  let channels = [...colour]
  for (let step = 0; step < MAX_STEPS && contrast(luminance(channels), background) < LEAST_CONTRAST; step++) {
    // Each step covers 15% of the way to white or black: on dark, 20 becomes 55.25; on light, 230
    // becomes 195.5.
    channels = channels.map((value) => (theme === 'dark' ? value + (255 - value) * STEP : value * (1 - STEP)))
  }
  return `rgb(${channels.map(Math.round).join(',')})`
}

function resolveColour(colour: string): Rgb | null {
  // A plain colour does not match, leaves `token` undefined and is parsed as it stands.
  const [, token] = /^var\((.+)\)$/.exec(colour) ?? []
  return cssColorToRgb(token ? getComputedStyle(document.documentElement).getPropertyValue(token).trim() : colour)
}

function luminance(channels: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = channels.map((value) => {
    const share = value / 255
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/**
 * Runs from 1 to 21 in either argument order; the 0.05 also prevents division by zero for black.
 */
function contrast(a: number, b: number): number {
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)
}
