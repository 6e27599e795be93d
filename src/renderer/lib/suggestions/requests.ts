/*
 * Reads the inbox and sends the person's answers to it. Each answer is a POST whose reply goes to
 * `confirmed`, together with the values it should echo, before any result is taken from it.
 * Collections, dictionary entries, merges and rules share `answerCard`; speakers and titles have
 * paths of their own. Dismissing a suggestion and undoing that are one request with the flag
 * turned.
 */
import { readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { confirmed, NotConfirmedError } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type { Collection } from '@shared/cloud/collections'
import type { SuggestionDecision } from '@shared/cloud/speakers'
import type {
  CardAnswer,
  DictionaryAnswer,
  NewCollectionAnswer,
  SuggestionDismissal,
  SuggestionsInbox,
  TitleAnswer,
} from '@shared/cloud/suggestions'
import { countOf, isNonEmptyText, isRecord } from '@shared/json'
import { readSuggestionsInbox } from './read-inbox'

type NamedCollection = Pick<Collection, 'id' | 'name'>

/**
 * An odd reply gives a shorter or empty inbox, but a failed request still rejects, so callers can
 * tell the two apart.
 */
export async function getSuggestionsInbox(): Promise<SuggestionsInbox> {
  return readSuggestionsInbox(await readJsonWithLimit(apiPath`/suggestions`))
}

export async function answerSpeakerSuggestion(
  transcriptId: string,
  suggestionId: string,
  decision: SuggestionDecision,
): Promise<{ status: SuggestionDecision; renamed: boolean }> {
  const path = apiPath`/suggestions/speakers/${transcriptId}/${suggestionId}`
  const reply = await sendJson<{ renamed?: unknown }>('POST', path, { decision })
  // This reply is expected to carry the decision as `status`, where the other answers look for
  // `decision`.
  confirmed(reply, { id: suggestionId, status: decision }, 'The server did not confirm the speaker answer')
  // Only a literal true counts, so a missing field means that nothing was renamed.
  return { status: decision, renamed: reply.renamed === true }
}

/** `edited` when the person has changed the suggested title. */
export async function answerTitleSuggestion(
  mediaId: string,
  decision: SuggestionDecision,
  title?: string,
  edited = false,
): Promise<{ title: string | null }> {
  // A rejection carries no title. `edited` is sent only when it is true, as spreading false adds
  // nothing: accepting 'Plan' unchanged sends just the decision and the title.
  const answer: TitleAnswer = decision === 'accepted' ? { decision, title, ...(edited && { edited }) } : { decision }
  const reply = await sendJson<{ title?: unknown }>('POST', apiPath`/suggestions/titles/${mediaId}`, answer)
  confirmed(reply, { mediaId, decision }, 'The server did not confirm the title answer')
  // Null means that the answer was confirmed but no title came back with it.
  return { title: typeof reply.title === 'string' ? reply.title : null }
}

/** Rejects with an error that `collectionNameTaken` reads when there is a collection of that name. */
export async function answerNewCollection(
  answer: NewCollectionAnswer,
): Promise<{ project: NamedCollection | null; filed: number }> {
  const reply = await answerCard<{ project?: unknown; filed?: unknown }>('new-collections', answer, 'collection')
  // Comes after `answerCard`, so a rejection has to be confirmed as well. It creates no
  // collection, and none is looked for in the reply.
  if (answer.decision === 'rejected') return { project: null, filed: 0 }
  const project = readNamed(reply.project)
  // An accepted answer without a usable collection is treated as unconfirmed, so callers can count
  // on a `project` whenever they accept.
  if (!project) throw new NotConfirmedError('The server did not return the new collection')
  // A count sent as text still works: '3' gives 3. A missing one gives NaN, which becomes 0.
  return { project, filed: Number(reply.filed) || 0 }
}

/** Returns how many earlier transcripts were corrected, when the service says so. */
export async function answerDictionarySuggestion(answer: DictionaryAnswer): Promise<{ fixed: number | null }> {
  const { fixed } = await answerCard<{ fixed?: unknown }>('dictionary', answer, 'dictionary')
  // Number(null) is 0 and would read as "none were corrected", so a missing count is made NaN
  // first and ends as null. '4' gives 4, 0 stays 0, and -1 gives null.
  const count = fixed === null || fixed === undefined ? Number.NaN : Number(fixed)
  return { fixed: Number.isFinite(count) && count >= 0 ? count : null }
}

export async function answerMergeSuggestion(
  answer: CardAnswer,
): Promise<{ into: NamedCollection | null; moved: number }> {
  const reply = await answerCard<{ into?: unknown; moved?: unknown }>('merges', answer, 'merge')
  // The same order as for a new collection: the confirmation first, then the early return, and
  // only an accepted merge must name the collection it went into.
  if (answer.decision === 'rejected') return { into: null, moved: 0 }
  const into = readNamed(reply.into)
  if (!into) throw new NotConfirmedError('The server did not return the merged collection')
  return { into, moved: countOf(reply.moved) }
}

/** Once accepted, recordings that match are filed from now on. Returns how many were filed at once. */
export async function answerRuleSuggestion(answer: CardAnswer): Promise<{ filed: number }> {
  return { filed: countOf((await answerCard<{ filed?: unknown }>('rules', answer, 'rule')).filed) }
}

/** Turns a filing suggestion down for good. */
export function dismissSuggestion(kind: SuggestionDismissal['kind'], key: string): Promise<void> {
  return setDismissal({ kind, key, dismissed: true })
}

/** The service offers the suggestion again. */
export function undoInboxDismissal(kind: SuggestionDismissal['kind'], key: string): Promise<void> {
  return setDismissal({ kind, key, dismissed: false })
}

/**
 * The flag that was sent is the one expected back, so one check serves both dismissing and
 * undoing.
 */
async function setDismissal(dismissal: SuggestionDismissal): Promise<void> {
  const reply = await sendJson('POST', apiPath`/suggestions/dismissals`, dismissal)
  confirmed(reply, { dismissed: dismissal.dismissed }, 'The server did not confirm the answer')
}

/**
 * The whole answer is sent, but only its key and decision are expected back. `path` is joined on
 * outside the `apiPath` tag, so it has to be a fixed name such as those passed above. `what`
 * serves only the error message.
 */
async function answerCard<Reply>(path: string, answer: CardAnswer, what: string): Promise<Reply> {
  const { key, decision } = answer
  const reply = await sendJson<Reply>('POST', `${apiPath`/suggestions`}/${path}`, answer)
  return confirmed(reply, { key, decision }, `The server did not confirm the ${what} answer`)
}

/**
 * Copies just the id and the name, so other fields of the reply do not reach callers. The name may
 * be empty, the id may not.
 */
function readNamed(value: unknown): NamedCollection | null {
  return isRecord(value) && isNonEmptyText(value.id) && typeof value.name === 'string'
    ? { id: value.id, name: value.name }
    : null
}
