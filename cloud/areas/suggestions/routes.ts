/*
 * Maps the HTTP paths for suggestions to the functions that read and answer them, for the
 * signed-in user and store in c.var. Answers to cards are checked with zod and handed to the
 * answer functions, which do the work that accepting implies. Dismissals go straight to the stored
 * decisions, and filing suggestions have their own paths under /projects, where accepting one adds
 * the recording to the collection.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { requireCollection } from '@cloud/areas/collections/collections'
import { addMembers, requireOwnSessions } from '@cloud/areas/collections/filing'
import { readBody, text } from '@cloud/http/input'
import { COLLECTION_LIMITS } from '@shared/cloud/collections'
import {
  DISMISSAL_KINDS,
  type FilingSuggestionsReply,
  type SuggestionDismissal,
  type SuggestionsInbox,
} from '@shared/cloud/suggestions'
import * as z from 'zod'
import { answerDictionary, answerMerge, answerNewCollection, answerRule, answerSpeaker, answerTitle } from './answers'
import { forgetDecision, listFilingSuggestions, readInbox, setDecision } from './inbox'

const decision = z.enum(['accepted', 'rejected'])
/**
 * The part that the bodies for new collections, dictionary, merges and rules have in common. The
 * key is how a card is found again, since cards aren't stored.
 */
const card = { key: text(1000, 1), decision }

export const suggestionRoutes = userRouter()
  .get('/suggestions', (c) => c.json<SuggestionsInbox>(readInbox(c.var.store, c.var.user.id)))

  .post('/suggestions/speakers/:transcriptId/:suggestionId', async (c) => {
    const { transcriptId, suggestionId } = c.req.param()
    const answer = await readBody(c, { decision })
    return c.json(answerSpeaker(c.var.store, c.var.user.id, transcriptId, suggestionId, answer.decision))
  })

  .post('/suggestions/titles/:mediaId', async (c) => {
    // A rejection needs no title. The flag edited is true or absent, and tells a title that the
    // person typed from one that was merely accepted.
    const answer = await readBody(c, { decision, title: text(10_000).optional(), edited: z.literal(true).optional() })
    return c.json(answerTitle(c.var.store, c.var.user.id, c.req.param('mediaId'), answer))
  })

  .post('/suggestions/new-collections', async (c) => {
    // The pattern comes before trim because the minimum length counts spaces: a name of three
    // spaces would pass it and be trimmed to nothing.
    const name = text(COLLECTION_LIMITS.name, 1).regex(/\S/).trim()
    const answer = await readBody(c, { ...card, name, mediaIds: z.array(text(200, 1)).max(10_000) })
    return c.json(answerNewCollection(c.var.store, c.var.user.id, answer))
  })

  .post('/suggestions/dictionary', async (c) => {
    const shape = { ...card, spelling: text(200).optional(), fixTranscripts: z.boolean().optional() }
    return c.json(await answerDictionary(c.var.store, c.var.user.id, await readBody(c, shape)))
  })

  .post('/suggestions/merges', async (c) => c.json(answerMerge(c.var.store, c.var.user.id, await readBody(c, card))))

  .post('/suggestions/rules', async (c) => c.json(answerRule(c.var.store, c.var.user.id, await readBody(c, card))))

  .post('/suggestions/dismissals', async (c) => {
    const { kind, key, dismissed } = await readBody(c, {
      kind: z.enum(DISMISSAL_KINDS),
      key: card.key,
      dismissed: z.boolean(),
    })
    const { store, user } = c.var
    // Writes the same decision as a rejection. The other branch deletes whatever decision there
    // is, an accepted one too, so the card can come back.
    if (dismissed) setDecision(store, user.id, kind, key, 'rejected')
    else forgetDecision(store, user.id, kind, key)
    return c.json<SuggestionDismissal>({ kind, key, dismissed })
  })

  .get('/projects/suggestions', (c) =>
    c.json<FilingSuggestionsReply>({ suggestions: listFilingSuggestions(c.var.store, c.var.user.id) }),
  )

  .post('/projects/:id/suggestions/:mediaId/accept', (c) => {
    const { store, user } = c.var
    const collection = requireCollection(store, user.id, c.req.param('id'))
    // The path names a recording by its media id, but members are stored by session. Both lookups
    // come before the write, so nothing is added if one of them throws.
    const sessionIds = requireOwnSessions(store, user.id, { mediaIds: [c.req.param('mediaId')] })
    // No decision is stored for the card. Once the membership is undone, the same suggestion can
    // be made again.
    addMembers(store, collection.id, sessionIds, 'suggestion')
    return c.json({ success: true })
  })
