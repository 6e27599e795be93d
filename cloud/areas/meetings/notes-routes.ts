import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import type { LanguageModel } from '@cloud/areas/ai/language-model'
import { findTemplate } from '@cloud/areas/templates/templates'
import { getTranscript, setSummaryIfMissing } from '@cloud/areas/transcripts/transcripts'
import { streamText } from '@cloud/http/event-stream'
import { readBody, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import type { EnhanceRequest } from '@shared/cloud/meetings'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { errorMessage } from '@shared/errors'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { speakerLabelText } from '@shared/speakers/labels'
import { blueprintOf } from '@shared/summary/blueprint'
import { buildNotesPrompt, mergeWriteUp, type NotesRequest, readNotesAnswer } from '@shared/summary/enhanced-notes'
import type { Context } from 'hono'
import * as z from 'zod'
import { getNotes, saveNotes } from './notes'

const id = text(200, 1)
const section = z.object({ heading: z.string(), description: z.string().optional() })

const enhanceRequest = {
  title: z.string(),
  notes: z.string(),
  transcriptText: text(4_000_000, 1).regex(/\S/),
  blueprint: z.object({ name: z.string(), meetingContext: z.string(), sections: z.array(section) }).nullable(),
  transcriptId: id.optional(),
}

const notesChange = { contentMarkdown: z.string().optional(), enhancedContent: z.string().optional() }

export function meetingNotesRoutes(model: LanguageModel) {
  return userRouter()
    .get('/transcripts/:id/notes', (c) =>
      c.json({ notes: getNotes(c.var.store, requireTranscript(c, c.req.param('id')).id), fillInV2: false }),
    )

    .put('/transcripts/:id/notes', async (c) => {
      const change = await readBody(c, notesChange)
      const noteId = requireTranscript(c, c.req.param('id')).id
      return c.json({ success: true, noteId, notes: saveNotes(c.var.store, noteId, change) })
    })

    .post('/meetings/enhance-stream', async (c) => {
      const request: EnhanceRequest = await readBody(c, enhanceRequest)
      const transcriptId = request.transcriptId && requireTranscript(c, request.transcriptId).id
      const name = model.requireName()
      return streamText(c, async (sendChunk, signal) => {
        // In one piece, because only the whole answer shows whether it is of use.
        const writeUp = await writeUpOf(model, request, signal)
        if (transcriptId) {
          setSummaryIfMissing(c.var.store, transcriptId, stripAiMarkers(mergeWriteUp(request.notes, writeUp)))
        }
        sendChunk(writeUp)
        return { model: name }
      })
    })

    .post('/meetings/re-enhance', async (c) => {
      const { store, user } = c.var
      const { transcriptId, templateId } = await readBody(c, { transcriptId: id, templateId: id.nullish() })
      const transcript = requireTranscript(c, transcriptId)
      const template = templateId ? findTemplate(store, user.id, templateId) : null
      if (template === undefined) throw notFound('Template')
      const transcriptText = spokenTextOf(transcript)
      if (!transcriptText) throw new Refusal(409, 'NO_TRANSCRIPT', 'This recording has no words to write notes from.')

      const notes = getNotes(store, transcriptId)?.contentMarkdown ?? ''
      const request = {
        title: transcript.fileName,
        notes,
        transcriptText,
        blueprint: template && blueprintOf(template),
      }
      const enhancedContent = mergeWriteUp(notes, await writeUpOf(model, request, c.req.raw.signal))
      // It may have been deleted while the model wrote.
      requireTranscript(c, transcriptId)
      const { enhancedAt } = saveNotes(store, transcriptId, { enhancedContent, templateId: templateId ?? null })
      return c.json({ enhancedContent, enhancedAt })
    })
}

function spokenTextOf({ segments, speakers }: TranscriptDetail): string {
  const names = new Map(speakers.map(({ label, displayName }) => [label, displayName ?? speakerLabelText(label)]))
  return segments.map(({ speaker, text }) => [names.get(speaker ?? ''), text].filter(Boolean).join(': ')).join('\n')
}

function requireTranscript(c: Context<UserEnv>, transcriptId: string) {
  const transcript = getTranscript(c.var.store, c.var.user.id, transcriptId)
  if (!transcript) throw notFound('Transcript')
  return transcript
}

async function writeUpOf(model: LanguageModel, request: NotesRequest, signal: AbortSignal): Promise<string> {
  const { prompt, transcript } = buildNotesPrompt(request)
  const answer = await model.write({ prompt, transcript }, signal)
  try {
    return readNotesAnswer(answer)
  } catch (error) {
    throw new Refusal(502, 'LANGUAGE_MODEL_FAILED', `No notes were written: ${errorMessage(error)}.`)
  }
}
