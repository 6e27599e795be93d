import { userRouter } from '@cloud/areas/account/user-router'
import { readCount, readQuery } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import { TRANSCRIPTS_PAGE_SIZE, type TranscriptReply, type TranscriptsPage } from '@shared/cloud/transcripts'
import * as z from 'zod'
import { requireTranscript } from './access'
import {
  deleteTranscript,
  getListedTranscript,
  type ListPosition,
  libraryVersionOf,
  listTranscripts,
} from './transcripts'

const MAX_PAGE_SIZE = 1000

const domain = z
  .string()
  .regex(/^[\p{L}\p{N}.-]{1,253}$/u, 'must be the domain of an e-mail address')
  .transform((text) => text.toLowerCase())

export const transcriptRoutes = userRouter()
  .get('/transcripts', (c) => {
    const { id, cursor } = c.req.query()
    if (id) {
      const listed = getListedTranscript(c.var.store, c.var.user.id, id)
      return c.json<TranscriptsPage>({ transcripts: listed ? [listed] : [], nextCursor: null })
    }
    const version = libraryVersionOf(c.var.store)
    if (!cursor && c.req.query('version') === version) {
      return c.json<TranscriptsPage>({ transcripts: [], nextCursor: null, version, isUnchanged: true })
    }
    const limit = Math.min(readCount(c, 'limit') ?? TRANSCRIPTS_PAGE_SIZE, MAX_PAGE_SIZE)
    const company = readQuery(c, 'company', domain.optional())
    // One more than asked for tells whether another page follows.
    const filter = { limit: limit + 1, company, after: positionOf(cursor) }
    const found = listTranscripts(c.var.store, c.var.user.id, filter)
    const last = found.length > limit ? found[limit - 1] : undefined
    const nextCursor = last ? cursorOf(last) : null
    return c.json<TranscriptsPage>({ transcripts: found.slice(0, limit), nextCursor, version })
  })

  .get('/transcripts/:id', (c) => c.json<TranscriptReply>({ transcript: requireTranscript(c, c.req.param('id')) }))

  .delete('/transcripts/:id', (c) => {
    if (!deleteTranscript(c.var.store, c.var.user.id, c.req.param('id'))) throw notFound('Transcript')
    return c.json({ success: true })
  })

function cursorOf({ createdAt, sessionId }: ListPosition): string {
  return Buffer.from(`${createdAt} ${sessionId}`).toString('base64url')
}

function positionOf(cursor: string | undefined): ListPosition | undefined {
  if (!cursor) return undefined
  const [createdAt, sessionId] = Buffer.from(cursor, 'base64url').toString().split(' ')
  if (!createdAt || !sessionId) throw invalid('cursor is not one that the service gave')
  return { createdAt, sessionId }
}
