/** A save's input as a row of the save queue, and back. */
import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { type LiveSpeakerNames, type SavedTurn, type SavePipelineInput, transcriptTextOf } from './input'
import { LOG_TAG } from './log'

/** `offline_json`. Without it a recovery would send the meeting to the cloud. */
interface OfflineFacts {
  offlineSessionId?: string
  durationSec?: number
  llmModelId?: string
  language?: string | null
  sttModelId?: string
  hasVideo?: boolean
  hasTypedNotes?: boolean
  collectionIds?: string[]
}

/** What is empty is left out, so that a second save of a meeting never blanks what the first one stored. */
export function contentOfInput(input: SavePipelineInput): Partial<SaveQueueRow> {
  const content = {
    title: input.title,
    notes_markdown: input.notes,
    transcript_json: listJson(input.transcriptTurns.map(savedTurnOf)),
    attendees_json: listJson(input.attendees),
    template_id: input.templateId,
    model_id: input.modelId,
    project_id: input.projectId,
    streaming_session_id: input.streamingSessionId,
    speaker_names_json: speakerNamesJsonForRow(input),
    offline_json: input.isOfflineMode && JSON.stringify(offlineFactsOf(input)),
  }
  const given = Object.entries(content).filter(([, value]) => value)
  return { ...Object.fromEntries(given), skip_enhance: input.skipEnhance ? 1 : 0 }
}

export function rowToInput(row: SaveQueueRow): SavePipelineInput {
  const transcriptTurns = readTurns(row.transcript_json)
  return {
    meetingSessionId: row.id,
    title: row.title || 'Untitled Meeting',
    attendees: readList(row.attendees_json).filter(isNonEmptyText),
    notes: row.notes_markdown ?? '',
    transcriptTurns,
    transcriptText: transcriptTextOf(transcriptTurns),
    templateId: row.template_id || null,
    modelId: row.model_id || null,
    projectId: row.project_id || null,
    skipEnhance: Boolean(row.skip_enhance),
    streamingSessionId: row.streaming_session_id || null,
    ...speakerNamesFromRow(row.speaker_names_json),
    ...(row.offline_json && offlineInputOf(row.offline_json)),
  }
}

export function readTurns(json: string | null): SavedTurn[] {
  return readList(json).filter(isTurn)
}

function speakerNamesJsonForRow(names: LiveSpeakerNames): string | null {
  const { speakerNames, autoNamedSpeakerLabels, speakerOverrides } = names
  const maps = withoutEmptyMaps({ speakerNames, autoNamedSpeakerLabels, speakerOverrides })
  return Object.keys(maps).length > 0 ? JSON.stringify(maps) : null
}

function speakerNamesFromRow(json: string | null): LiveSpeakerNames {
  const stored = parseJson(json)
  if (!isRecord(stored)) {
    if (json) console.warn(`${LOG_TAG} speaker_names_json unreadable; recovering without live names:`, json.length)
    return {}
  }
  return withoutEmptyMaps({
    speakerNames: readMap(stored.speakerNames, isNonEmptyText),
    autoNamedSpeakerLabels: readMap(stored.autoNamedSpeakerLabels, (value) => value === true),
    speakerOverrides: readMap(stored.speakerOverrides, isNonEmptyText),
  })
}

function offlineFactsOf(input: SavePipelineInput): OfflineFacts {
  return {
    offlineSessionId: input.offlineSessionId,
    durationSec: input.offlineDurationSec,
    llmModelId: input.offlineLlmModelId,
    language: input.offlineLanguage,
    sttModelId: input.offlineSttModelId,
    hasVideo: input.offlineHasVideo,
    hasTypedNotes: input.offlineHasTypedNotes,
    collectionIds: input.offlineCollectionIds,
  }
}

/** Also a damaged value says that the meeting stays on this computer. */
function offlineInputOf(json: string): Partial<SavePipelineInput> {
  const stored = parseJson(json)
  const facts: OfflineFacts = isRecord(stored) ? stored : {}
  return {
    isOfflineMode: true,
    offlineSessionId: facts.offlineSessionId,
    offlineDurationSec: facts.durationSec,
    offlineLlmModelId: facts.llmModelId,
    offlineLanguage: facts.language,
    offlineSttModelId: facts.sttModelId,
    offlineHasVideo: facts.hasVideo,
    offlineHasTypedNotes: facts.hasTypedNotes,
    offlineCollectionIds: facts.collectionIds,
  }
}

function savedTurnOf({ text, speaker, startMs, endMs, turnOrder, recognizedText }: SavedTurn): SavedTurn {
  return { text, speaker, startMs, endMs, turnOrder, recognizedText }
}

function isTurn(value: unknown): value is SavedTurn {
  return isRecord(value) && typeof value.text === 'string' && [value.startMs, value.endMs].every(Number.isFinite)
}

function listJson(list: unknown[]): string | null {
  return list.length > 0 ? JSON.stringify(list) : null
}

function readList(json: string | null): unknown[] {
  const stored = parseJson(json)
  return Array.isArray(stored) ? stored : []
}

function readMap<Value>(stored: unknown, isValue: (value: unknown) => value is Value): Record<string, Value> {
  const entries = Object.entries(isRecord(stored) ? stored : {})
  return Object.fromEntries(entries.filter((entry): entry is [string, Value] => isValue(entry[1])))
}

function withoutEmptyMaps(maps: LiveSpeakerNames): LiveSpeakerNames {
  return Object.fromEntries(Object.entries(maps).filter(([, map]) => map && Object.keys(map).length > 0))
}
