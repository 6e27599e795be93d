import * as z from 'zod'
import { bytes } from './common'

/** Anything but text is refused like a missing id. */
export const sessionId = z.string().catch('')

export const chunk = bytes

export const startOptions = z.object({
  mimeType: z.string().catch(''),
  nativeVideo: z.boolean().catch(false),
  canvasVideo: z.boolean().catch(false),
})

export const seconds = z.number().nonnegative()

export const startEngine = z.enum(['cloud', 'local'])

export const language = z.string()

/** Of the recorded screen or window. */
export const sourceName = z.string()

/** What is no likely latency is answered, not refused. */
export const latency = z.number().catch(0)

export const limit = z.int().positive().optional().catch(undefined)

export const uploadKind = z.enum(['video', 'audio'], {
  error: ({ input }) => `UPLOAD_KIND_INVALID: ${input}`,
})

/** Checked where the range is read: a wrong one has an answer of its own. */
export const offset = z.number().catch(Number.NaN)

const mediaId = z.string().nullable().catch(null)

export const mediaIds = z.object({ audioMediaId: mediaId, videoMediaId: mediaId, transcriptId: mediaId })

export const screenshotId = z.string()

export const path = z.string()

export const dataUrl = z.string()

export const pixels = z.int().nonnegative()

export const newScreenshot = z.object({
  dataUrl,
  timestamp: z.number().nonnegative(),
  width: pixels,
  height: pixels,
  auto: z.boolean().optional().catch(undefined),
})

export const moment = z.number()

export const videoCapture = z.object({
  displayId: z.string(),
  frameRate: z.int().min(1).max(240),
  resolutionPreset: z.string(),
  cursor: z.boolean(),
  audioStartEpochMs: z.number().optional().catch(undefined),
  windowFallback: z.object({ sourceId: z.string() }).optional(),
})
