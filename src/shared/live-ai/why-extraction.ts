/** What a meeting decided and why, and where it disagreed. */
import { isRecord } from '../json'
import type { AiHelper, MeetingFacts, TranscriptRequest } from './helper'
import { readJsonAnswer, recordsOf, textOf } from './json-answer'
import { buildQuestion, JSON_ONLY_RULE } from './question'

export interface WhyExtractionResponse {
  decisions: { what: string; why: string; who: string | null; alternatives: string | null }[]
  disagreements: { topic: string; positions: string; resolution: string | null }[]
}

export const EMPTY_WHY_EXTRACTION: WhyExtractionResponse = { decisions: [], disagreements: [] }

const LOCAL_WHY_EXTRACTION_SYSTEM_PROMPT = `You extract the reasoning of a meeting from its transcript. Invent nothing.
A decision is something that was settled, with the reason that was given. A disagreement is a subject on which people held different positions.
Max 8 decisions, max 5 disagreements, each text <= 30 words. Use null for what was not said, and an empty list when there is nothing.
Format: {"decisions":[{"what":"...","why":"...","who":null,"alternatives":null}],"disagreements":[{"topic":"...","positions":"...","resolution":null}]}
${JSON_ONLY_RULE}`

export const whyExtractionHelper: AiHelper<TranscriptRequest, WhyExtractionResponse> = {
  name: 'why-extraction',
  task: 'decisions',
  prompt: (request) => ({
    system: LOCAL_WHY_EXTRACTION_SYSTEM_PROMPT,
    transcript: request.transcriptText,
    question: buildLocalWhyExtractionQuestion(request),
  }),
  read(text) {
    const found = parseLocalWhyExtractionResponse(text)
    return whyItemCount(found) > 0 ? found : readJsonAnswer(text, shapeWhy)
  },
  shape: shapeWhy,
  isEmpty: (answer) => whyItemCount(answer) === 0,
}

function buildLocalWhyExtractionQuestion(facts: MeetingFacts): string {
  return buildQuestion(
    facts,
    'Extract decisions (with their reasoning) and disagreements from the transcript above. Output JSON only.',
  )
}

export function parseLocalWhyExtractionResponse(raw: unknown): WhyExtractionResponse {
  const shapeUnlessEmpty = (value: unknown) => {
    const answer = shapeWhy(value)
    return answer && whyItemCount(answer) > 0 ? answer : null
  }
  return readJsonAnswer(raw, shapeUnlessEmpty) ?? EMPTY_WHY_EXTRACTION
}

/** Null when the value has neither list. */
function shapeWhy(value: unknown): WhyExtractionResponse | null {
  if (!isRecord(value) || ![value.decisions, value.disagreements].some(Array.isArray)) return null
  const decisions = recordsOf(value.decisions).flatMap((entry) => {
    const [what, why] = [textOf(entry.what), textOf(entry.why)]
    return what && why ? { what, why, who: textOf(entry.who), alternatives: textOf(entry.alternatives) } : []
  })
  const disagreements = recordsOf(value.disagreements).flatMap((entry) => {
    const [topic, positions] = [textOf(entry.topic), textOf(entry.positions)]
    return topic && positions ? { topic, positions, resolution: textOf(entry.resolution) } : []
  })
  return { decisions, disagreements }
}

export function whyItemCount({ decisions, disagreements }: WhyExtractionResponse): number {
  return decisions.length + disagreements.length
}
