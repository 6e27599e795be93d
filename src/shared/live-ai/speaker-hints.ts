/** Which of the invited people each anonymous speaker is. */
import { isRecord } from '../json'
import type { AiHelper } from './helper'
import { numberOf, readJsonAnswer, recordsOf, textOf } from './json-answer'

export interface SpeakerHint {
  rawLabel: string
  suggestedName: string | null
  /** From 0 to 1. */
  confidence: number
  evidence: string | null
}

interface SpeakerHintsAnswer {
  mappings: SpeakerHint[]
}

export interface SpeakerHintsRequest {
  /** With the anonymous labels. */
  transcriptText: string
  attendees: readonly string[]
}

const LOCAL_SPEAKER_HINTS_SYSTEM_PROMPT = `You match the anonymous speakers of a transcript, such as "Speaker A", to the attendees of the meeting.
Use only what is said: people introduce themselves, or answer when they are called by name. Never guess from the order of the list.
"confidence" is between 0 and 1. "evidence" quotes the words. Without evidence "suggestedName" is null.
Format: {"mappings":[{"rawLabel":"Speaker A","suggestedName":null,"confidence":0,"evidence":null}]}
Output JSON only. First char {. /no_think`

export const speakerHintsHelper: AiHelper<SpeakerHintsRequest, SpeakerHintsAnswer> = {
  name: 'speaker-hints',
  task: 'names',
  prompt: ({ transcriptText, attendees }) => ({
    system: LOCAL_SPEAKER_HINTS_SYSTEM_PROMPT,
    transcript: transcriptText,
    question: buildLocalSpeakerHintsQuestion(attendees),
  }),
  read(text) {
    const answer = parseLocalSpeakerHintsResponse(text)
    return answer.mappings.length > 0 ? answer : null
  },
  shape: shapeHints,
}

export function buildLocalSpeakerHintsQuestion(attendees: readonly string[]): string {
  const list = ['**Calendar Attendees:**', ...attendees.map((attendee) => `- ${attendee}`)].join('\n')
  return `${list}\n\nSay which attendee each speaker of the transcript above is. Output JSON only.`
}

export function parseLocalSpeakerHintsResponse(raw: unknown): SpeakerHintsAnswer {
  return readJsonAnswer(raw, shapeHints) ?? { mappings: [] }
}

/** Null when no entry is usable. */
function shapeHints(value: unknown): SpeakerHintsAnswer | null {
  const mappings = recordsOf(isRecord(value) && value.mappings).flatMap((entry) => {
    const rawLabel = textOf(entry.rawLabel)
    const [suggestedName, evidence] = [textUnlessNull(entry.suggestedName), textUnlessNull(entry.evidence)]
    return rawLabel ? { rawLabel, suggestedName, confidence: numberOf(entry.confidence, 1) ?? 0, evidence } : []
  })
  return mappings.length > 0 ? { mappings } : null
}

/** Small models write null in quotes. */
function textUnlessNull(value: unknown): string | null {
  const text = textOf(value)
  return text?.toLowerCase() === 'null' ? null : text
}
