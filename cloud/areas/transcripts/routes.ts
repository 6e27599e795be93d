import { userRouter } from '@cloud/areas/account/user-router'
import { readCount } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import { TRANSCRIPTS_PAGE_SIZE, type TranscriptReply, type TranscriptsPage } from '@shared/cloud/transcripts'
import { deleteTranscript, getListedTranscript, getTranscript, type ListPosition, listTranscripts } from './transcripts'

const MAX_PAGE_SIZE = 1000

export const transcriptRoutes = userRouter()
  .get('/transcripts', (c) => {
    const id = c.req.query('id')
    if (id) {
      const listed = getListedTranscript(c.var.store, c.var.user.id, id)
      return c.json<TranscriptsPage>({ transcripts: listed ? [listed] : [], nextCursor: null })
    }
    const limit = Math.min(readCount(c, 'limit') ?? TRANSCRIPTS_PAGE_SIZE, MAX_PAGE_SIZE)
    // One more than asked for tells whether another page follows.
    const found = listTranscripts(c.var.store, c.var.user.id, limit + 1, positionOf(c.req.query('cursor')))
    const last = found.length > limit ? found[limit - 1] : undefined
    return c.json<TranscriptsPage>({ transcripts: found.slice(0, limit), nextCursor: last ? cursorOf(last) : null })
  })

  .get('/transcripts/:id', (c) => {
    const transcript = getTranscript(c.var.store, c.var.user.id, c.req.param('id'))
    if (!transcript) throw notFound('Transcript')
    return c.json<TranscriptReply>({ transcript })
  })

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
