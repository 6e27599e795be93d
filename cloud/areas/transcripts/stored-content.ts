import { storedListOf } from '@cloud/store/stored-json'
import { TYPED_FIELDS } from '@shared/cloud/transcripts'
import * as z from 'zod'

const spoken = z.object({ text: z.string(), start: z.number(), end: z.number(), speaker: z.string().nullish() })

export const storedWord = spoken.extend({ confidence: z.number().optional(), originalSpeaker: z.string().nullish() })

export const parseSegments = storedListOf(
  spoken.extend({
    speakerOverride: z.string().optional(),
    speakerOverrideLabel: z.string().optional(),
    words: z.array(storedWord).optional(),
  }),
)

export const parseSpeakers = storedListOf(
  z.object({ id: z.string(), label: z.string(), displayName: z.string().nullable() }),
)

export const parseActionItems = storedListOf(
  z.object({
    key: z.string(),
    action: z.string(),
    owner: z.string().nullable(),
    due: z.string().nullable(),
    done: z.boolean(),
    priority: z.string().nullish(),
    typed: z.array(z.enum(TYPED_FIELDS)).optional(),
  }),
)

export const parseTopicTags = storedListOf(
  z.object({ label: z.string(), tooltip: z.string(), importance: z.string(), mentions: z.number().nullable() }),
)

export const parseChapters = storedListOf(
  z.object({
    start: z.number(),
    end: z.number(),
    headline: z.string(),
    gist: z.string().optional(),
    isUncut: z.boolean().optional(),
  }),
)
