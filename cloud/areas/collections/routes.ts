/*
 * Serves the HTTP routes for collections, their recordings and their filing rules. Each handler
 * takes the store and user from the context, checks its input against the schemas below and leaves
 * the work to the functions of collections and filing, which throw a refusal when something is
 * missing or in conflict. Paths and replies say project where the code says collection. addMembers
 * and removeMembers open no transaction themselves, so the handlers that file many recordings wrap
 * them in one.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { readBody, readQuery, text } from '@cloud/http/input'
import { invalid, Refusal } from '@cloud/http/refusal'
import {
  type BulkFilingReply,
  COLLECTION_COLORS,
  COLLECTION_LIMITS,
  type CollectionReply,
  type CollectionRuleReply,
  type CollectionRulesReply,
  type CollectionsReply,
  type MergeReply,
  MOST_FILED_AT_ONCE,
} from '@shared/cloud/collections'
import * as z from 'zod'
import {
  createCollection,
  listCollections,
  requireCollection,
  restoreCollection,
  trashCollection,
  updateCollection,
} from './collections'
import {
  addMembers,
  findOwnSessions,
  listRules,
  mergeCollections,
  removeMembers,
  removeRule,
  requireOwnSessions,
  setRule,
} from './filing'

/**
 * The pattern asks for a character that is not white space, so trimming cannot leave an empty
 * name.
 */
const name = text(COLLECTION_LIMITS.name, 1).regex(/\S/).trim()
/**
 * Shared by creating and changing, which each add name: required for the first, optional for the
 * second. A brief of null clears it.
 */
const fields = {
  kind: text(40, 1).optional(),
  color: z.enum(COLLECTION_COLORS).optional(),
  brief: text(COLLECTION_LIMITS.brief).nullable().optional(),
  aliases: z.array(text(COLLECTION_LIMITS.name, 1)).max(COLLECTION_LIMITS.aliases).optional(),
}
const id = text(200, 1)
const ids = z.array(id).min(1).max(10_000)
const ruleKind = z.enum(['calendar_series', 'title_contains'])
/**
 * Not trimmed, because a rule is removed by its exact value, spaces included.
 */
const ruleValue = text(500, 1).regex(/\S/)

export const collectionRoutes = userRouter()
  .get('/projects', (c) => c.json<CollectionsReply>({ projects: listCollections(c.var.store, c.var.user.id) }))

  .post('/projects', async (c) => {
    const project = createCollection(c.var.store, c.var.user.id, await readBody(c, { ...fields, name }))
    return c.json<CollectionReply>({ project }, 201)
  })

  .get('/projects/trash', (c) => {
    // listCollections returns live and trashed ones together, so the trash is picked out here.
    const projects = listCollections(c.var.store, c.var.user.id).filter(({ deleted_at }) => deleted_at !== null)
    return c.json<CollectionsReply>({ projects })
  })

  .patch('/projects/:id', async (c) => {
    const changes = await readBody(c, { ...fields, name: name.optional(), archived: z.boolean().optional() })
    const project = updateCollection(c.var.store, c.var.user.id, c.req.param('id'), changes)
    return c.json<CollectionReply>({ project })
  })

  .delete('/projects/:id', (c) => {
    trashCollection(c.var.store, c.var.user.id, c.req.param('id'))
    return c.json({ success: true })
  })

  .post('/projects/:id/restore', (c) => {
    restoreCollection(c.var.store, c.var.user.id, c.req.param('id'))
    return c.json({ success: true })
  })

  .post('/projects/:id/merge', async (c) => {
    const { intoId } = await readBody(c, { intoId: id })
    return c.json<MergeReply>(mergeCollections(c.var.store, c.var.user.id, c.req.param('id'), intoId))
  })

  .post('/projects/:id/recordings', async (c) => {
    const { store, user } = c.var
    const { mediaIds, transcriptIds } = await readBody(c, { mediaIds: ids.optional(), transcriptIds: ids.optional() })
    // True when both lists are given or neither is, so exactly one gets through.
    if (!mediaIds === !transcriptIds) throw invalid('Name either mediaIds or transcriptIds')
    const collection = requireCollection(store, user.id, c.req.param('id'))
    // The empty list is only for the type: without mediaIds, the check above has made sure of
    // transcriptIds.
    const recordings = mediaIds ? { mediaIds } : { transcriptIds: transcriptIds ?? [] }
    // Refuses before anything is written. Two media of one session give one session id, so added
    // can be lower than the number of ids sent.
    const sessionIds = requireOwnSessions(store, user.id, recordings)
    return c.json({ success: true, added: store.transaction(() => addMembers(store, collection.id, sessionIds)) })
  })

  .delete('/projects/:id/recordings/:mediaId', (c) => {
    const { store, user } = c.var
    const collection = requireCollection(store, user.id, c.req.param('id'))
    // An unknown recording gives an empty map, so nothing is removed and the reply is the same 409
    // as for one that is not a member.
    const found = findOwnSessions(store, user.id, 'media', [c.req.param('mediaId')])
    // An undo leaves no entry in former_collections, so rules may file the recording here again.
    const isUndo = readQuery(c, 'undo', z.literal('true').optional()) === 'true'
    if (removeMembers(store, collection.id, [...found.values()], isUndo) === 0) {
      throw new Refusal(409, 'NOT_A_MEMBER', 'This recording is not in the collection')
    }
    return c.json({ success: true })
  })

  .post('/projects/:id/recordings/bulk', async (c) => {
    const { store, user } = c.var
    const { action, toId, mediaIds } = await readBody(c, {
      action: z.enum(['move', 'copy', 'remove']),
      toId: id.optional(),
      mediaIds: ids.max(MOST_FILED_AT_ONCE),
    })
    const from = requireCollection(store, user.id, c.req.param('id'))
    if (action === 'remove') {
      // What is gone by now is in no collection either.
      const sessionIds = [...findOwnSessions(store, user.id, 'media', mediaIds).values()]
      // Each removal is remembered, so a rule that is set again later does not bring the recording
      // back.
      const removed = store.transaction(() => removeMembers(store, from.id, sessionIds))
      return c.json<BulkFilingReply>({ success: true, added: 0, removed })
    }
    // Moving into the same collection would add nothing and then remove the recordings from it.
    if (!toId || toId === from.id) throw invalid('toId must name another collection')
    const to = requireCollection(store, user.id, toId)
    // Stricter than removing: one unknown id refuses the whole request.
    const sessionIds = requireOwnSessions(store, user.id, { mediaIds })
    // One transaction, so a move cannot remove without having added. The two counts can differ: of
    // three recordings in the first collection, one of them already in the second, a move adds 2
    // and removes 3.
    return c.json<BulkFilingReply>(
      store.transaction(() => ({
        success: true,
        added: addMembers(store, to.id, sessionIds),
        removed: action === 'move' ? removeMembers(store, from.id, sessionIds) : 0,
      })),
    )
  })

  .get('/collection-rules', (c) => {
    // Without a kind, the rules of both kinds are listed.
    const rules = listRules(c.var.store, c.var.user.id, readQuery(c, 'kind', ruleKind.optional()))
    return c.json<CollectionRulesReply>({ rules })
  })

  .put('/collection-rules', async (c) => {
    const rule = await readBody(c, { kind: ruleKind, value: ruleValue, projectId: id })
    // filed counts the recordings that the rule has newly added, not those that were in the
    // collection already.
    return c.json<CollectionRuleReply>({ rule, filed: setRule(c.var.store, c.var.user.id, rule) })
  })

  .delete('/collection-rules', (c) => {
    // Kind and value together name the rule; the collection it files into is not needed.
    const rule = { kind: readQuery(c, 'kind', ruleKind), value: readQuery(c, 'value', ruleValue) }
    removeRule(c.var.store, c.var.user.id, rule)
    return c.json({ success: true })
  })
