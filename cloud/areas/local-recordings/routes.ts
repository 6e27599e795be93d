import { userRouter } from '@cloud/areas/account/user-router'
import { setChapters } from '@cloud/areas/analysis/analysis'
import { requireOwnTranscript } from '@cloud/areas/transcripts/access'
import { readBody, text } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import type { LocalRecordingUpload, RecoveredRecording, SavedChapters } from '@shared/cloud/local-recordings'
import { asStagingId } from '@shared/ids'
import { SYNC_LEVELS } from '@shared/recordings/levels'
import * as z from 'zod'
import { deleteUpload, findRecovered, recoverRecording, setSyncScope } from './recover'

const MAX_CHAPTERS = 500

const id = text(200, 1)
const texts = z.array(z.string())
const time = z.number().min(0)
const spoken = { text: z.string(), start: z.number(), end: z.number(), speaker: text(200).nullish() }
const word = z.object({ ...spoken, originalSpeaker: text(200).nullish() })

/** The person's own words have no limit of their own: a refusal would keep the recording from the cloud for good. */
const recording = {
  clientStagingId: id.transform(asStagingId),
  audioMediaId: id.optional(),
  sourceFilename: z.string().optional(),
  recordedAt: z.iso.datetime().optional(),
  sourceType: z.enum(['meeting', 'live', 'upload']),
  language: text(50).nullable(),
  durationSeconds: time,
  speechModel: text(200),
  syncScope: z.enum(['text', 'audio', 'everything']),
  segments: z.array(
    z.object({
      ...spoken,
      speakerOverride: z.string().optional(),
      speakerOverrideLabel: z.string().optional(),
      words: z.array(word).optional(),
    }),
  ),
  attendeeNames: texts,
  topicLabels: texts,
  oneLinerSummary: z.string().nullable(),
  summaryMarkdown: z.string().nullable(),
  suggestedTranscriptName: z.string().nullable(),
  actionItems: z.array(
    z.object({
      key: z.string(),
      action: z.string(),
      owner: z.string().nullable(),
      due: z.string().nullable(),
      done: z.boolean(),
    }),
  ),
}

const chapter = z.object({ start: time, end: time, headline: text(500, 1), summary: text(5000) })

const scopeChange = { newScope: z.enum([...SYNC_LEVELS, 'private', 'synced']) }

export const localRecordingRoutes = userRouter()
  .post('/transcripts/recover-offline', async (c) => {
    const upload: LocalRecordingUpload = await readBody(c, recording)
    return c.json<RecoveredRecording>(recoverRecording(c.var.store, c.var.user.id, upload))
  })

  .get('/local-transcripts/:clientStagingId', (c) => {
    const found = findRecovered(c.var.store, c.var.user.id, c.req.param('clientStagingId'))
    if (!found) throw notFound('Transcript')
    return c.json<RecoveredRecording>(found)
  })

  .delete('/media/:id', (c) => {
    deleteUpload(c.var.store, c.var.user.id, c.req.param('id'))
    return c.json({ success: true })
  })

  .post('/transcripts/:id/chapters', async (c) => {
    const { chapters } = await readBody(c, { chapters: z.array(chapter).min(1).max(MAX_CHAPTERS) })
    const transcriptId = requireOwnTranscript(c, c.req.param('id')).id
    setChapters(
      c.var.store,
      transcriptId,
      chapters.map(({ summary, ...chapter }) => ({ ...chapter, gist: summary })),
    )
    return c.json<SavedChapters>({ success: true, transcriptId, written: true, chapterCount: chapters.length })
  })

  .patch('/transcripts/:id/sync-scope', async (c) => {
    const { newScope } = await readBody(c, scopeChange)
    if (!setSyncScope(c.var.store, c.var.user.id, c.req.param('id'), newScope)) throw notFound('Transcript')
    return c.json({ success: true })
  })
