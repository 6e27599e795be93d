/*
 * Serves a signed-in user's sessions over HTTP: lists and totals, renaming, filing, and moving to
 * the Trash and back. Handlers take the store and user from the request context and pass the
 * user's id on to queries that filter by it, so somebody else's session gets the same 404 as a
 * missing one. Deleting here only marks a session; `emptyTrash` removes it later.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { hasCollection } from '@cloud/areas/collections/collections'
import { moveToCollection } from '@cloud/areas/collections/filing'
import { readBody, readCount, text } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import { getServiceValue } from '@cloud/store/service-values'
import type { EmptiedRecordings, SessionChanges, SessionsReply } from '@shared/cloud/sessions'
import { listEmptied, setSessionTrashed } from './trash'
import { getSession, getSessionsStats, listSessions, listTrashedSessions, renameSession } from './work-sessions'

const MAX_TITLE_LENGTH = 10_000

export const sessionRoutes = userRouter()
  .get('/sessions', (c) => {
    // An empty projectId has to become undefined: `listSessions` turns only a missing id into "no
    // filter".
    const filter = { collectionId: c.req.query('projectId') || undefined, limit: readCount(c, 'limit') }
    return c.json<SessionsReply>({ sessions: listSessions(c.var.store, c.var.user.id, filter) })
  })

  .get('/sessions/stats', (c) => c.json(getSessionsStats(c.var.store, c.var.user.id)))

  .get('/sessions/trash', (c) => c.json<SessionsReply>({ sessions: listTrashedSessions(c.var.store, c.var.user.id) }))

  .get('/sessions/emptied', (c) => {
    const { store, user } = c.var
    return c.json<EmptiedRecordings>({
      transcriptIds: listEmptied(store, user.id, c.req.query('after')),
      repairedAt: getServiceValue(store, 'repaired_at'),
    })
  })

  .patch('/sessions/:id', async (c) => {
    const { store, user } = c.var
    const id = c.req.param('id')
    const { name, project_id }: SessionChanges = await readBody(c, {
      name: text(MAX_TITLE_LENGTH, 1).optional(),
      project_id: text(100, 1).nullable().optional(),
    })
    if (!getSession(store, user.id, id)) throw notFound('Session')
    // `moveToCollection` is not told the user, so ownership is checked here. A null project_id
    // skips this check but is still passed on, while an absent one leaves the filing alone.
    if (project_id && !hasCollection(store, user.id, project_id)) throw notFound('Collection')

    // Both changes are kept or neither. Renaming runs the filing rules, so the collection asked
    // for is set after them.
    store.transaction(() => {
      if (name !== undefined) renameSession(store, user.id, id, name)
      if (project_id !== undefined) moveToCollection(store, id, project_id)
    })
    return c.json(getSession(store, user.id, id))
  })

  .delete('/sessions/:id', (c) => {
    if (!setSessionTrashed(c.var.store, c.var.user.id, c.req.param('id'), true)) throw notFound('Session')
    return c.json({ success: true })
  })

  .post('/sessions/:id/restore', (c) => {
    if (!setSessionTrashed(c.var.store, c.var.user.id, c.req.param('id'), false)) throw notFound('Session')
    return c.json({ success: true })
  })
