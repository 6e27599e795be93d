/** The topics that a meeting has discussed. The first scan reads all of it, later ones only what is new. */
import { isRecord } from '../json'
import type { AiHelper, MeetingFacts, TranscriptRequest } from './helper'
import { numberOf, readJsonAnswer, recordsOf, textOf, textsOf } from './json-answer'
import { boundUserNotes, buildQuestion, fenced, JSON_ONLY_RULE, labelled } from './question'

export interface CoverageTopic {
  label: string
  /** The notes have a heading for it. */
  covered: boolean
  matchedHeading?: string
  lastMentionedTurn?: number
}

export interface CoverageAnswer {
  topics: CoverageTopic[]
  /** The labels of the topics that are being discussed now. */
  activeTopics?: string[]
}

interface CoverageFacts extends MeetingFacts {
  userNotes: string
}

interface CoverageRequest extends TranscriptRequest, CoverageFacts {
  /** Given when `transcriptText` is only what was said since the last scan. */
  priorTopics?: readonly string[]
}

const MAX_PRIOR_TOPICS = 5
const HEAD_CHARS = 4000
const TAIL_CHARS = 12_000
const OMISSION = '\n\n[...middle of meeting omitted for brevity...]\n\n'

const TOPIC_RULES = `Label each topic with 2-3 words. Leave out greetings and small talk. Where a heading of the user's notes names a topic, use its words.
"activeTopics" holds the labels of what is discussed at the very end.
Format: {"topics":[{"label":"..."}],"activeTopics":["..."]}
${JSON_ONLY_RULE}`

const LOCAL_COVERAGE_MAP_SYSTEM_PROMPT = `You list the topics of a meeting from its transcript. Maximum 8 topics total.
${TOPIC_RULES}`

const LOCAL_COVERAGE_MAP_DELTA_SYSTEM_PROMPT = `You list the topics that are new in the latest minutes of a meeting. Maximum 3 NEW topics; an empty list when there are none.
${TOPIC_RULES}`

/** An empty list is a good answer: most minutes bring no new topic. */
export const coverageMapHelper: AiHelper<CoverageRequest, CoverageAnswer> = {
  name: 'coverage-map',
  prompt: ({ priorTopics, transcriptText, ...facts }) => ({
    system: priorTopics ? LOCAL_COVERAGE_MAP_DELTA_SYSTEM_PROMPT : LOCAL_COVERAGE_MAP_SYSTEM_PROMPT,
    transcript: capLocalCoverageTranscript(transcriptText),
    question: priorTopics
      ? buildLocalCoverageMapDeltaQuestion({ ...facts, priorTopics })
      : buildLocalCoverageMapQuestion(facts),
  }),
  read: parseLocalCoverageMapResponse,
  shape: shapeTopics,
}

function buildLocalCoverageMapQuestion(facts: CoverageFacts): string {
  return buildQuestion(
    facts,
    fenced("User's notes so far", boundUserNotes(facts.userNotes)),
    'Identify discussion topics in the transcript above. Output JSON only.',
  )
}

function buildLocalCoverageMapDeltaQuestion(facts: CoverageFacts & { priorTopics: readonly string[] }): string {
  return buildQuestion(
    facts,
    labelled('Previously identified topics', facts.priorTopics.slice(-MAX_PRIOR_TOPICS).join(', ') || '(none yet)'),
    `**User's notes so far (headings only for context):**\n${boundUserNotes(facts.userNotes)}`,
    'The transcript above is a NEW segment from the last few minutes only. Identify any NEW discussion topics. Output JSON only.',
  )
}

function capLocalCoverageTranscript(transcript: string): string {
  if (transcript.length <= HEAD_CHARS + OMISSION.length + TAIL_CHARS) return transcript
  return transcript.slice(0, HEAD_CHARS) + OMISSION + transcript.slice(-TAIL_CHARS)
}

/** Null, unlike an empty list, means that the text was not understood and must be scanned again. */
function parseLocalCoverageMapResponse(raw: unknown): CoverageAnswer | null {
  return readJsonAnswer(raw, shapeTopics)
}

function shapeTopics(value: unknown): CoverageAnswer | null {
  if (!isRecord(value) || !Array.isArray(value.topics)) return null
  const topics = recordsOf(value.topics).flatMap((entry) => {
    const label = textOf(entry.label)
    const matchedHeading = textOf(entry.matchedHeading) ?? undefined
    const lastMentionedTurn = numberOf(entry.lastMentionedTurn) ?? undefined
    return label ? { label, covered: entry.covered === true, matchedHeading, lastMentionedTurn } : []
  })
  const activeTopics = textsOf(value.activeTopics)
  return activeTopics.length > 0 ? { topics, activeTopics } : { topics }
}
