/** What an answer over the recordings on this computer rests on, stored behind its text. */
import type { SearchedRecordings } from '@bridge/namespaces/offline/ask-all'
import type { Citation } from '@shared/cloud/ai-chat'
import { isRecord } from '@shared/json'
import type { Milliseconds } from '@shared/time/durations'

interface ReadRecording extends Pick<Citation, 'tab'> {
  id: string
  title: string
  startMs: Milliseconds
}

export interface AskComputerMeta {
  v: 1
  citations: Citation[]
  /** The recordings that it was read from. */
  read: ReadRecording[]
  searched: SearchedRecordings
}

const ID_PREFIX = 'local:ask-computer:'
const OPENING = '<!--ask-computer '
/** Encoded text never holds it. */
const CLOSING = '-->'

export function newAskComputerChatId(): string {
  return ID_PREFIX + crypto.randomUUID()
}

export function isLocalAskChatId(id: string): boolean {
  return id.startsWith(ID_PREFIX)
}

export function encodeAnswer(text: string, meta: AskComputerMeta): string {
  return `${text}\n\n${OPENING}${encodeURIComponent(JSON.stringify(meta))}${CLOSING}`
}

/** Without what can't be read, the text is shown all the same. */
export function decodeAnswer(content: string): { text: string; meta: AskComputerMeta | null } {
  const start = content.lastIndexOf(OPENING)
  if (start === -1) return { text: content, meta: null }
  const end = content.indexOf(CLOSING, start)
  return {
    text: content.slice(0, start).trimEnd(),
    meta: end === -1 ? null : readMeta(content.slice(start + OPENING.length, end)),
  }
}

function readMeta(encoded: string): AskComputerMeta | null {
  try {
    const meta: unknown = JSON.parse(decodeURIComponent(encoded))
    if (!isRecord(meta) || meta.v !== 1 || !Array.isArray(meta.citations)) return null
    return { ...meta, read: Array.isArray(meta.read) ? meta.read : [] } as unknown as AskComputerMeta
  } catch {
    return null
  }
}
