/** What an answer about several recordings is read from. */
import { indexRecordings } from '@cloud/areas/search/index-recordings'
import { findRecordings } from '@cloud/areas/search/search'
import { isPrivate } from '@cloud/areas/transcripts/access'
import { withNamedSpeakers } from '@cloud/areas/transcripts/replies'
import { getListedTranscript, getTranscript, listTranscripts } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import { followTimeZone } from '@node/time-zone'
import { type AskedTime, readAskedTime } from '@shared/ask/asked-time'
import {
  type AskPassage,
  choosePassages,
  contextBudget,
  DEFAULT_BUDGET_TOKENS,
  inTurn,
  MIN_BUDGET_TOKENS,
  rankPassages,
} from '@shared/ask/choose'
import { cloudDetailPassages, textToPassages } from '@shared/ask/passages'
import { type AskTerms, askTerms, cjkMatchExpression, ftsMatchExpression, hasTerms } from '@shared/ask/terms'
import type { ChatSession } from '@shared/cloud/ai-chat'
import type { TranscriptDetail, TranscriptListItem } from '@shared/cloud/transcripts'
import { askedInMessage } from '@shared/text/prompt-template'

/** So many of the newest recordings are looked at for those of a collection. */
const MOST_LISTED = 1000
/** Of more that were picked, only those that fit the question are read. */
const MOST_READ_WHOLE = 50
/** An hour of words takes some milliseconds to cut into passages. */
const MOST_SEARCHED = 20
/** For a question such as "What is new?", which names nothing that was said. */
const NEWEST = 5
/** The rest of the searched ones may be of another time: "Monday" is also said of a plan. */
const MOST_OF_TIME = 10
/** "Summarise this meeting" in the application's languages. The places where somebody says "meeting" would not do. */
const ASKS_FOR_ALL = new RegExp(
  [
    'summar|overview|recap|takeaway|(?:main|key) (?:point|topic)|zusammen|überblick|résum|\\bresum|synth|síntes|riass|sintes',
    'samenvat|sammanfat|sammenfat|oppsummer|opsummer|yhteenve|tiivist|podsum|streś|streszcz|özet|ringkas|rangkum',
    'резюм|итог|кратко|总结|總結|摘要|概括|概要|要約|まとめ|요약|لخص|ملخص|सारांश',
  ].join('|'),
  'iu',
)

interface FoundPassages {
  passages: AskPassage[]
  /** They are the places that fit the question, and not all that was asked about. */
  arePlaces: boolean
}

/**
 * The time to the first word is the time that reading takes. So a fast answer reads only the places that fit the question,
 * unless there is little to read or none fits. A thorough one reads what was picked from start to end, if the model can.
 */
export function findPassages(
  store: Store,
  userId: string,
  chat: ChatSession,
  { question, previousQuestion = '' }: { question: string; previousQuestion?: string },
): FoundPassages {
  followTimeZone()
  const asked = askedInMessage(question)
  // To one recording, the person rather names a time that was spoken of.
  const time = chat.sources.length === 1 ? null : readAskedTime(asked, store.now())
  const own = askTerms(time?.rest ?? asked)
  const terms = hasTerms(own) ? own : askTerms(askedInMessage(previousQuestion))
  const isRead = chat.sources.length > 0 && chat.sources.length <= MOST_READ_WHOLE
  const ids = isRead ? chat.sources.map(({ sourceId }) => sourceId) : searchedIds(store, userId, chat, { terms, time })
  const transcripts = ids
    // One of the picked recordings may be in the trash by now.
    .filter((id) => getListedTranscript(store, userId, id))
    .flatMap((id) => getTranscript(store, userId, id) ?? [])
    .filter((transcript) => !isPrivate(transcript))
  const passages = transcripts.map(passagesOf)
  const { canUseFullStuffing, estimated } = contextBudget(transcripts)
  const isFast = chat.modelProfile === 'fast' && estimated > DEFAULT_BUDGET_TOKENS
  const arePlaces =
    (isFast || !canUseFullStuffing) && !ASKS_FOR_ALL.test(question) && rankPassages(passages.flat(), terms).length > 0
  if (isRead && canUseFullStuffing && !arePlaces) return { passages: passages.flat(), arePlaces }
  const options = {
    budgetTokens: isFast ? MIN_BUDGET_TOKENS : DEFAULT_BUDGET_TOKENS,
    isOfTime: time ? ({ recordedAt }: AskPassage) => isWithin(time, recordedAt) : undefined,
    isTimeNamed: time?.rest === asked,
  }
  return { passages: choosePassages(passages, terms, options), arePlaces }
}

function isWithin({ from, to }: AskedTime, recordedAt: number | null): boolean {
  return recordedAt !== null && from <= recordedAt && recordedAt < to
}

function searchedIds(
  store: Store,
  userId: string,
  { projectId, sources }: ChatSession,
  { terms, time }: { terms: AskTerms; time: AskedTime | null },
): string[] {
  const picked = new Set(sources.map(({ sourceId }) => sourceId))
  const isPicked = ({ id }: { id: string }) => picked.size === 0 || picked.has(id)
  const isMeant = (listed: TranscriptListItem) =>
    isPicked(listed) && !isPrivate(listed) && (!projectId || listed.projects.some(({ id }) => id === projectId))
  /** A pick may be of old recordings alone. */
  const mostListed = picked.size > 0 ? -1 : MOST_LISTED
  const listNewest = () => listTranscripts(store, userId, { limit: mostListed }).filter(isMeant)
  const isOfTime = ({ createdAt }: { createdAt: string }) => time !== null && isWithin(time, Date.parse(createdAt))
  const match = [ftsMatchExpression(terms.words), cjkMatchExpression(terms.cjk)].filter(Boolean).join(' OR ')
  if (match) indexRecordings(store)
  const matching = match ? findRecordings(store, userId, match, { limit: mostListed, forAi: true }) : []
  const recordedThen = time ? listNewest().filter(isOfTime).slice(0, MOST_OF_TIME) : []
  const ofOtherTimes = matching.filter((recording) => !isOfTime(recording))
  const bestFirst = inTurn([[...matching.filter(isOfTime), ...recordedThen], ofOtherTimes]).filter(isPicked)
  const found: string[] = []
  for (const id of new Set(bestFirst.map(({ id }) => id))) {
    const listed = getListedTranscript(store, userId, id)
    if (listed && isMeant(listed)) found.push(id)
    if (found.length === MOST_SEARCHED) break
  }
  if (found.length > 0) return found
  return listNewest()
    .slice(0, NEWEST)
    .map(({ id }) => id)
}

function passagesOf(transcript: TranscriptDetail): AskPassage[] {
  const { id: recordingId, fileName: title, createdAt, summaryMarkdown } = withNamedSpeakers(transcript)
  const recordedAt = Date.parse(createdAt) || null
  return [...cloudDetailPassages({ ...transcript }), ...textToPassages(summaryMarkdown ?? '', 'summary')].map(
    ({ kind, startMs, text }) => ({ recordingId, origin: 'cloud-cache', title, recordedAt, kind, startMs, text }),
  )
}
