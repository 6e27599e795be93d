/*
 * Collects the cards that still wait for an answer and stores the answers in suggestion_decisions
 * by user, kind and key. The card builders get the recordings from listFacts and the collections
 * that are neither archived nor deleted, and withoutAnswered then drops the keys that have a
 * decision. Speaker cards skip that filter, because their decisions are in a table of their own.
 * Both lists are remembered per user until libraryVersionOf changes, so a new decision shows in
 * them only once that version has moved.
 */
import { getUser } from '@cloud/areas/account/users'
import { listCollections } from '@cloud/areas/collections/collections'
import { listRules } from '@cloud/areas/collections/filing'
import type { Store } from '@cloud/store/store'
import type { SuggestionDecision } from '@shared/cloud/speakers'
import type { FilingSuggestion, SuggestionDismissal, SuggestionsInbox } from '@shared/cloud/suggestions'
import { suggestFiling, suggestMerges, suggestNewCollections, suggestRules } from './collection-cards'
import { listFacts, rememberWhileUnchanged } from './facts'
import { suggestSpeakers, suggestSpellings, suggestTitles } from './recording-cards'

/** Of each kind. The next ones follow as these are answered. */
const MOST_CARDS = 100

type Kind = SuggestionDismissal['kind']

/** The suggestions that still wait for an answer. */
export const listFilingSuggestions = rememberWhileUnchanged((store, userId): FilingSuggestion[] => {
  const user = getUser(store, userId)
  // Either name may be null and is then left out; a user who isn't found gives an empty list.
  const ownNames = [user?.full_name, user?.display_name].flatMap((name) => name ?? [])
  const suggestions = suggestFiling(listFacts(store, userId), listActiveCollections(store, userId), ownNames)
  return withoutAnswered(store, userId, 'filing', suggestions)
})

export const readInbox = rememberWhileUnchanged((store, userId): SuggestionsInbox => {
  const facts = listFacts(store, userId)
  const collections = listActiveCollections(store, userId)
  // Generic, so that each kind of card keeps its own type through the filter.
  const open = <Card extends { key: string }>(kind: Kind, cards: Card[]) => withoutAnswered(store, userId, kind, cards)
  const cards = {
    speakers: suggestSpeakers(store, userId, facts),
    titles: open('title', suggestTitles(facts)),
    newCollections: open('new_collection', suggestNewCollections(facts, collections)),
    dictionary: open('dictionary', suggestSpellings(facts)),
    merges: open('merge', suggestMerges(facts, collections)),
    rules: open('rule', suggestRules(facts, collections, listRules(store, userId))),
  }
  // Counts cards after the cut, and a speaker card once however many voices it names. With 30
  // speaker cards and 100 of each other kind the badge says 530.
  return { ...cards, badge: Object.values(cards).reduce((sum, { length }) => sum + length, 0) }
})

function listActiveCollections(store: Store, userId: string) {
  return listCollections(store, userId).filter(({ archived_at, deleted_at }) => !archived_at && !deleted_at)
}

function withoutAnswered<Card extends { key: string }>(
  store: Store,
  userId: string,
  kind: Kind,
  cards: Card[],
): Card[] {
  const sql = 'SELECT key FROM suggestion_decisions WHERE user_id = ? AND kind = ?'
  // An accepted key hides its card just as a rejected one does.
  const answered = new Set(store.all<{ key: string }>(sql, userId, kind).map(({ key }) => key))
  // The cut comes last. Before the filter, 100 answered cards would use up the places and hide the
  // 101st.
  return cards.filter(({ key }) => !answered.has(key)).slice(0, MOST_CARDS)
}

export function decisionOf(store: Store, userId: string, kind: Kind, key: string): SuggestionDecision | undefined {
  const sql = 'SELECT decision FROM suggestion_decisions WHERE user_id = ? AND kind = ? AND key = ?'
  return store.get<{ decision: SuggestionDecision }>(sql, userId, kind, key)?.decision
}

export function setDecision(store: Store, userId: string, kind: Kind, key: string, decision: SuggestionDecision): void {
  // Answering again overwrites the earlier decision for the same key, so the last answer counts.
  const sql = 'INSERT OR REPLACE INTO suggestion_decisions (user_id, kind, key, decision) VALUES (?, ?, ?, ?)'
  store.run(sql, userId, kind, key, decision)
}

/** The suggestion is made again while its reasons last. */
export function forgetDecision(store: Store, userId: string, kind: Kind, key: string): void {
  store.run('DELETE FROM suggestion_decisions WHERE user_id = ? AND kind = ? AND key = ?', userId, kind, key)
}
