import { LIVE_CAPTION_MAX_BLOCKS, LIVE_CAPTION_MAX_CHARS, type LiveCaptionFrame } from '@shared/captions/frame'
import { parseCaptionSettings } from '@shared/captions/settings'
import { lenientArray } from '@shared/schemas'
import * as z from 'zod'

const MAX_NAME_LENGTH = 60

const text = z
  .string()
  .transform((value) => value.slice(-LIVE_CAPTION_MAX_CHARS))
  .catch('')

/** As live turns carry it, such as `A`, or `A#2` from a second connection. */
const speakerLabel = z.string().regex(/^[\p{L}\p{N}][\p{L}\p{N} :#_-]{0,39}$/u)

const speaker = z.object({
  label: speakerLabel,
  name: z
    .string()
    .nullish()
    .transform((name) => name?.trim().slice(0, MAX_NAME_LENGTH) || null),
  you: z.boolean().default(false),
})

const onlyTrue = z.literal(true).optional().catch(undefined)

const line = z
  .object({
    text,
    tail: text,
    id: z.string().min(1).max(80).optional().catch(undefined),
    live: onlyTrue,
    cut: z.int().min(1).max(999_999).optional().catch(undefined),
    speaker: speaker.optional().catch(undefined),
  })
  .refine((each) => each.text !== '' || each.tail !== '')

/** What a page sends is cut to what the captions window can show. */
export const frame: z.ZodType<LiveCaptionFrame> = z.object({
  lines: lenientArray(line).transform((lines) => lines.slice(-LIVE_CAPTION_MAX_BLOCKS)),
  paused: z.boolean().catch(false),
  speakingNow: speaker.nullish().catch(undefined),
})

/** "cloud", or "local-" and a number. */
export const sourceName = z.string().regex(/^(cloud|local-\d+)$/)

export const settings = z.unknown().transform(parseCaptionSettings)

export const size = z.object({ width: z.number(), height: z.number(), fromEdge: z.boolean().optional() })
