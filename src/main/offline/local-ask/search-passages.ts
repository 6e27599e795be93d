import type { AskAnswer } from '@bridge/namespaces/offline/ask-all'
import { listRecentContextSizes } from '@main/database/local/llm-queue'
import type { Db } from '@main/database/statements'
import { passageBudget, rankPassages, selectPassages } from '@shared/ask/choose'
import { askTerms, cjkMatchExpression, ftsMatchExpression, hasTerms } from '@shared/ask/terms'
import type { UserId } from '@shared/ids'
import { countSources, findPassages } from './passage-store'

const CANDIDATE_ROWS = 200

interface Question {
  question: string
  previousQuestion?: string | null
  llmModelId?: string | null
}

/** `library` is the application's own database. */
export function searchLocalAsk(db: Db, library: Db, userId: UserId, asked: Question): AskAnswer {
  const own = askTerms(asked.question)
  const terms = hasTerms(own) ? own : askTerms(asked.previousQuestion ?? '')
  const match = [ftsMatchExpression(terms.words), cjkMatchExpression(terms.cjk)].filter(Boolean).join(' OR ')
  const found = match ? findPassages(db, userId, match, CANDIDATE_ROWS) : []
  const ranked = rankPassages(found, terms, (a, b) => a.score - b.score || a.id - b.id)
  const contextSizes = asked.llmModelId ? listRecentContextSizes(library, userId, asked.llmModelId) : []
  const budgetTokens = passageBudget(contextSizes)
  return {
    terms: [...terms.words, ...terms.cjk],
    passages: selectPassages(ranked, budgetTokens).map(({ id: _id, score: _score, ...passage }) => passage),
    matchedRecordings: new Set(found.map(({ recordingId }) => recordingId)).size,
    searched: countSources(db, userId),
    budgetTokens,
  }
}
