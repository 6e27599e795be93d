/*
 * Checks what pages send for the overlays: their configuration, the answer about a meeting, the
 * recorder's snapshot and its commands. Decorative values fall back to a default, so that one bad
 * colour or level does not cost the rest. What an overlay cannot do without, such as a required
 * label or the session's id, has no fallback.
 */
import {
  BAR_KEYS,
  DEFAULT_OVERLAY_PALETTE,
  OPTIONAL_TRAY_KEYS,
  type OverlayPalette,
  PALETTE_KEYS,
  TRAY_KEYS,
} from '@shared/overlays/config'
import type { FloatingRecorderSnapshot } from '@shared/recordings/floating-recorder'
import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { id, locale } from './common'

const NUMBER = String.raw`-?(?:\d+\.?\d*|\.\d+)%?`
const HEX = /^#[\da-f]{3,8}$/i
/**
 * Three or four numbers with commas, such as `rgba(0, 0, 0, 0.5)`.
 */
const WITH_COMMAS = new RegExp(String.raw`^rgba?\(\s*${NUMBER}(?:\s*,\s*${NUMBER}){2,3}\s*\)$`, 'i')
/**
 * Three numbers parted by spaces, with an optional alpha after a slash, such as `rgb(0 0 0 /
 * 50%)`.
 */
const WITH_SPACES = new RegExp(String.raw`^rgba?\(\s*${NUMBER}(?:\s+${NUMBER}){2}(?:\s*/\s*${NUMBER})?\s*\)$`, 'i')

/** Returns null for all but a hex or rgb colour, because the value ends up in a style sheet. */
function cleanCssColor(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const text = value.trim()
  if (HEX.test(text)) return text
  if (WITH_COMMAS.test(text)) return text.replaceAll(/\s/g, '')
  // Here spaces part the numbers, so runs shrink to one space; removing them would turn `1 2 3`
  // into `123`.
  return WITH_SPACES.test(text) ? text.replaceAll(/\s+/g, ' ') : null
}

const label = z.string().regex(/\S/).max(500)

/**
 * Fails on a bad colour instead of replacing it. In `meetingBarResolution` a collection coloured
 * `red` therefore becomes null, while the event's title stays.
 */
const colour = z.string().transform((text, context) => {
  const clean = cleanCssColor(text)
  if (clean) return clean
  context.addIssue('This is no colour')
  return z.NEVER
})

/**
 * Always yields every palette key: a missing or bad colour takes its default, and keys outside
 * `PALETTE_KEYS` are dropped.
 */
const palette = z
  .record(z.string(), z.unknown())
  .catch({})
  .transform((given) => {
    const colours = PALETTE_KEYS.map((key) => [key, cleanCssColor(given[key]) ?? DEFAULT_OVERLAY_PALETTE[key]])
    return Object.fromEntries(colours) as OverlayPalette
  })

/**
 * When `enabled` is false, no labels or palette are needed.
 */
export const config = z.discriminatedUnion('enabled', [
  z.object({ enabled: z.literal(false) }),
  z.object({
    enabled: z.literal(true),
    locale,
    labels: z.object({
      bar: z.record(z.enum(BAR_KEYS), label),
      tray: z
        .record(z.enum(TRAY_KEYS), label)
        .and(z.partialRecord(z.enum(OPTIONAL_TRAY_KEYS), label.optional().catch(undefined))),
    }),
    palette,
  }),
])

/** Null for an answer that is none. A collection is named only together with its event. */
export const meetingBarResolution = z
  .object({
    eventTitle: label.nullable().catch(null),
    collection: z.object({ name: label, color: colour }).nullable().catch(null),
    recordLabel: label.optional().catch(undefined),
  })
  .transform(({ eventTitle, collection, recordLabel }) => ({
    eventTitle,
    collection: eventTitle === null ? null : collection,
    ...(recordLabel && { recordLabel }),
  }))
  .nullable()
  .catch(null)

const LINES_SHOWN = 2

/**
 * Clamped to 0 through 1, so 1.7 becomes 1. Null passes through as null, but a missing or wrong
 * value becomes 0.
 */
const level = z
  .number()
  .transform((value) => Math.min(1, Math.max(0, value)))
  .nullable()
  .catch(0)

/**
 * A wrong text becomes empty, because a failure here would turn the whole snapshot into null.
 */
const text = z.string().catch('')

/** Null, which clears what was shown, also stands for a snapshot of no meeting. */
export const snapshot: z.ZodType<FloatingRecorderSnapshot | null> = z
  .object({
    meetingSessionId: id,
    title: text,
    duration: z.number().catch(0),
    sentAt: z.number(),
    paused: z.boolean().catch(false),
    micLevel: level,
    systemLevel: level,
    micOff: z.literal(true).optional().catch(undefined),
    speakingLine: text,
    lines: lenientArray(z.object({ speaker: text, voice: z.int().catch(-1), text: z.string().regex(/\S/) }))
      .catch([])
      .transform((lines) => lines.slice(-LINES_SHOWN)),
    collections: lenientArray(z.object({ id, name: label, color: z.string().nullable().catch(null) })).catch([]),
    look: text,
    askDisabledReason: z.string().nullable().catch(null),
    screen: z.literal(true).optional().catch(undefined),
  })
  .nullable()
  .catch(null)

export const command = z.enum(['stop', 'mark', 'ask', 'open'])
