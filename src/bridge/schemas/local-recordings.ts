import { speakerNameKey } from '@shared/speakers/labels'
import { cleanSpeakerName } from '@shared/speakers/names'
import * as z from 'zod'
import { count, stagingId } from './common'

const LOCAL_ACTION_ITEM_FIELD_MAX = 200

const clientStagingId = z.string().trim().pipe(stagingId)

/** Empty clears the field. */
const actionItemField = z
  .string()
  .transform((text) => text.replace(/\s+/g, ' ').trim())
  .pipe(z.string().max(LOCAL_ACTION_ITEM_FIELD_MAX))

export const meetingVideo = z.object({
  clientStagingId,
  screenSessionId: z.string().regex(/^[\w-]{1,100}$/),
  /** How much of the meeting was recorded when the video began. */
  startsAtSec: z.number().nonnegative().optional(),
})

export const rename = z.object({ clientStagingId, title: z.string().trim().min(1) })

export const actionItemChange = z
  .object({
    clientStagingId,
    key: z.string().regex(/^local-\d{1,3}$/),
    /** As the page read it. */
    action: z.string().trim().min(1),
    done: z.boolean().optional(),
    owner: actionItemField.optional(),
    due: actionItemField.optional(),
  })
  .refine(({ done, owner, due }) => [done, owner, due].some((field) => field !== undefined))

export const speakerLabel = z
  .string()
  .max(200)
  .refine((label) => speakerNameKey(label) !== '')

const speakerName = z.string().transform(cleanSpeakerName).pipe(z.string().min(1))

/** `start` is in seconds, as the recording's file has it. */
const lineAsRead = z.object({ start: z.number(), text: z.string() })

export const segmentSpeakerChange = z
  .object({
    clientStagingId,
    from: count,
    through: count,
    change: z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('speaker'), label: speakerLabel, name: speakerName }),
      z.object({ kind: z.literal('name'), name: speakerName }),
      z.object({ kind: z.literal('revert') }),
    ]),
    laterSameSpeaker: z.boolean().optional(),
    /** The lines `from` and `through`, as the page read them. */
    check: z.object({ first: lineAsRead, last: lineAsRead }),
  })
  .refine(({ from, through }) => from <= through)

export const textCorrection = z.object({
  clientStagingId,
  find: z.string().trim().min(1),
  replace: z.string(),
  /** Counts the matches in all lines from 0, and names the only one to replace. */
  occurrence: count.optional(),
  /** How many matches the page shows. With another number, nothing is replaced. */
  matches: count.optional(),
  /** Corrects the summary too. */
  summary: z.boolean().optional(),
})

const replacedLine = z.object({
  index: count,
  text: z.string(),
  words: z
    .array(
      z.object({
        text: z.string(),
        start: z.number(),
        end: z.number(),
        // The account has null for nobody.
        speaker: z
          .string()
          .nullable()
          .transform((speaker) => speaker ?? undefined)
          .optional(),
        originalSpeaker: z.string().nullable().optional(),
      }),
    )
    .optional(),
  replacedBy: z.string(),
})

/** What `replaceText` has returned. */
export const replacedText = z.object({
  clientStagingId,
  lines: z.array(replacedLine),
  summary: z.array(replacedLine),
})

export const spelledRecording = z.object({ clientStagingId })

export const spellingSuggestion = z.object({ clientStagingId, key: z.string().min(1) })

export const spellingPick = z
  .object({ clientStagingId, key: z.string().optional(), ids: z.array(z.string()).optional() })
  .refine(({ key, ids }) => key || ids)
