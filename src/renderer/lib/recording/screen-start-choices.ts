/** What the person chose as a screen recording started. Kept until it is sent, which may be after a restart. */
import { localStore } from '@renderer/lib/local-store'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { RecordingSessionRow } from '@shared/recordings/session-row'
import type { Seconds } from '@shared/time/durations'

export const MAX_SCREEN_SESSIONS = 50
const STORAGE_KEY = 'quorvel_screen_start_choices'

type ScreenEngine = 'cloud' | 'local'

interface StartChoices {
  engine?: ScreenEngine
  language?: string
  collections?: string[]
  /** Of a meeting's video: how much of the meeting was recorded before it. */
  startsAtSec?: Seconds
}

type MaybeId = string | null | undefined

/** This page's storage reaches the disk late. After a crash, what it has lost is in the recording's row. */
export function restoreScreenStartChoices(
  row: Pick<RecordingSessionRow, 'session_id' | 'start_engine' | 'start_language'>,
): void {
  if (!row.start_engine || screenStartEngineFor(row.session_id)) return
  rememberScreenStartEngine(row.session_id, row.start_engine)
  rememberScreenStartLanguage(row.session_id, row.start_language)
}

export function rememberScreenStartEngine(sessionId: MaybeId, engine: ScreenEngine): void {
  remember(sessionId, { engine })
}

/** Null when nothing was chosen, or too long ago. */
export function screenStartEngineFor(sessionId: MaybeId): ScreenEngine | null {
  const engine = choicesOf(sessionId).engine
  return engine === 'cloud' || engine === 'local' ? engine : null
}

export function rememberScreenStartLanguage(sessionId: MaybeId, language: MaybeId): void {
  if (language) remember(sessionId, { language })
}

/** Null: it is detected. */
export function screenStartLanguageFor(sessionId: MaybeId): string | null {
  const { language } = choicesOf(sessionId)
  return isNonEmptyText(language) ? language : null
}

export function forgetScreenStartLanguage(sessionId: MaybeId): void {
  forget(sessionId, 'language')
}

export function rememberScreenStartCollections(sessionId: MaybeId, collectionIds: readonly string[]): void {
  if (collectionIds.length > 0) remember(sessionId, { collections: [...collectionIds] })
}

export function screenStartCollectionsFor(sessionId: MaybeId): string[] {
  const { collections } = choicesOf(sessionId)
  return Array.isArray(collections) ? collections.filter(isNonEmptyText) : []
}

export function forgetScreenStartCollections(sessionId: MaybeId): void {
  forget(sessionId, 'collections')
}

export function rememberMeetingVideoStart(sessionId: MaybeId, startsAtSec: Seconds): void {
  remember(sessionId, { startsAtSec })
}

export function meetingVideoStartOf(sessionId: MaybeId): Seconds | undefined {
  const { startsAtSec } = choicesOf(sessionId)
  return Number.isFinite(startsAtSec) ? startsAtSec : undefined
}

function choicesOf(sessionId: MaybeId): StartChoices {
  return readAll().find(([id]) => id === sessionId)?.[1] ?? {}
}

/** Makes the session the newest. */
function remember(sessionId: MaybeId, changes: StartChoices): void {
  if (!sessionId) return
  const others = readAll().filter(([id]) => id !== sessionId)
  const entry: [string, StartChoices] = [sessionId, { ...choicesOf(sessionId), ...changes }]
  localStore.writeJson(STORAGE_KEY, [...others, entry].slice(-MAX_SCREEN_SESSIONS))
}

function forget(sessionId: MaybeId, choice: keyof StartChoices): void {
  const entries = readAll()
  const choices = entries.find(([id]) => id === sessionId)?.[1]
  if (!choices || !(choice in choices)) return
  delete choices[choice]
  localStore.writeJson(STORAGE_KEY, entries)
}

/** Oldest first. */
function readAll(): [string, StartChoices][] {
  const stored = localStore.readJson(STORAGE_KEY)
  const isEntry = (entry: unknown) => Array.isArray(entry) && typeof entry[0] === 'string' && isRecord(entry[1])
  return Array.isArray(stored) ? stored.filter(isEntry) : []
}
