/** The automatic speech engine: a speech model that runs in llama-server, with whisper for what it can't do well. */
import type { Seconds } from '../time/durations'

export type TranscriptionEngineChoice = 'auto' | 'whisper'

/** The size of the speech model that suits this computer. */
export type AutoEngineTier = '0.6b' | '1.7b'

export interface AutoEnginePart {
  /** `engine` for the program, else the id of a model. */
  id: string
  state: 'ready' | 'working' | 'queued' | 'failed' | 'missing'
  sizeBytes: number
  doneBytes: number
}

export interface AutoEngineStatus {
  /** Whether this computer and this account can have it. Without it there is no tier and no part. */
  available: boolean
  choice: TranscriptionEngineChoice
  tier: AutoEngineTier | null
  parts: AutoEnginePart[]
}

/** Why a whole file went to whisper. */
type WholeFileReason = 'not-ready' | 'language-routed' | 'language-outside' | 'server-start' | 'auto-error'

/** Why a part of a file went to whisper. */
export type ChunkFallbackReason = 'empty' | 'repetition' | 'server-died'

export interface EngineRunStats {
  engine: 'auto' | 'whisper'
  wholeFileReason?: WholeFileReason
  /** Of an `auto-error`. */
  error?: string
  tier?: AutoEngineTier
  language?: string
  chunks: number
  autoChunks: number
  fallbackChunks: number
  fallbacks: Partial<Record<ChunkFallbackReason, number>>
  restarts?: number
  audioSec?: Seconds
  processingSec?: Seconds
  modelLoadSec?: Seconds
}

/** The weights, and the file that lets them hear. */
export function autoEngineModelIds(tier: AutoEngineTier): [weights: string, projector: string] {
  return [`auto-asr-${tier}`, `auto-asr-${tier}-mmproj`]
}

export function summariseAutoEngineParts(parts: AutoEnginePart[]): {
  state: 'ready' | 'working' | 'failed' | 'missing'
  percent: number
  doneBytes: number
  sizeBytes: number
} {
  const sum = (count: (part: AutoEnginePart) => number) => parts.reduce((total, part) => total + count(part), 0)
  const sizeBytes = sum((part) => part.sizeBytes)
  const doneBytes = sum(({ state, ...part }) =>
    state === 'ready' ? part.sizeBytes : Math.min(part.doneBytes, part.sizeBytes),
  )
  const has = (...states: AutoEnginePart['state'][]) => parts.some(({ state }) => states.includes(state))
  const unfinished = has('working', 'queued') ? 'working' : has('failed') ? 'failed' : has('missing') && 'missing'
  return {
    state: unfinished || 'ready',
    percent: sizeBytes > 0 ? Math.min(100, Math.floor((100 * doneBytes) / sizeBytes)) : 0,
    doneBytes,
    sizeBytes,
  }
}
