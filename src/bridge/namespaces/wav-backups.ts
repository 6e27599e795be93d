/** The share of the namespace `audio` that keeps a running recording on disk, and gets it back after a failure. */
import type { IpcSuccessResult } from '@shared/results'
import { adapted, request } from '../operations'

export interface OrphanWav {
  sessionId: string
  filePath: string
  fileSizeBytes: number
  estimatedDurationSec: number
  createdAt: string
  /** Of a completed one, when its recording was stopped. */
  modifiedAt: string
  state: 'active' | 'completed'
  /** Its window closed while the discard could still be undone: offer it, but only to be kept on this computer. */
  isDiscardPending: boolean
  /** A full disk has refused a part of it. Until the application quits, the page that recorded it may have all. */
  hasGaps: boolean
}

export type WavRepair =
  | { ok: true; dataBytes: number; patched: boolean }
  | { ok: false; reason: 'invalid' | 'path_escape' | 'recording' | 'missing' | 'not_wav' | 'empty' | 'io_error' }

export type WavCleanup =
  | { deleted: true }
  | {
      deleted: false
      reason: 'invalid_session_id' | 'path_escape' | 'not_found' | 'only_copy' | 'unlink_failed'
      error?: string
    }

/** No append has completed for 15 s outside a pause. Ages and durations are -1 where there is none yet. */
export interface WavStallReport {
  lastWriteAgeMs: number
  sessionId: string
  lastChunkAgeMs: number
  chunksReceived: number
  chunksWritten: number
  bytesWritten: number
  appendErrorCount: number
  firstAppendError: string | null
  pendingAppends: number
  pendingBytes: number
  lastAppendDurationMs: number
  maxAppendDurationMs: number
  diskFreeBytes: number | null
  diskProbeAgeMs: number
  diskProbePendingMs: number
  /** Never the folder, whose path names the user. */
  driveRoot: string | null
}

export interface WavRecoveryReport {
  sessionId: string
  stalledForMs: number
}

/** Hours of sound travel in parts: one message of that size would hold up the main process. */
export interface WavPart {
  bytes: Uint8Array
  totalBytes: number
}

type ReadPart = (key: string, offset: number) => WavPart | null

/** Each page has one writer. A page that is lost leaves its file behind as an orphan. */
export const wavWriter = {
  /** Chunks may follow without waiting for the reply. */
  startWriter: request<(sessionId: string, sampleRate: number) => { filePath: string }>('audio:start-writer'),
  /** 16-bit little-endian mono PCM. Rejects when the disk does not take it; the writer stays open. */
  writeChunk: request<(pcm: Uint8Array) => void>('audio:write-chunk'),
  finalizeWriter: request<() => void>('audio:finalize-writer'),
  getBackupStatus:
    request<() => { isOpen: true; filePath: string; sizeBytes: number } | { isOpen: false }>('audio:get-backup-status'),
}

/** Another user's files are treated as missing. */
export const wavFiles = {
  /** The session's WAV with a right header, also while it is written. Null when there is no sound. */
  recoverForSession: adapted(request<ReadPart>('audio:recover-for-session'), joinParts),
  /** Without the files that are being written. */
  scanOrphans: request<() => OrphanWav[]>('audio:scan-orphans'),
  getOrphanWav: adapted(request<ReadPart>('audio:get-orphan-wav'), joinParts),
  repairOrphanWav: request<(filePath: string) => WavRepair>('audio:repair-orphan-wav'),
  discardOrphan: request<(filePath: string) => { success: true } | null>('audio:discard-orphan'),
  /** Closes this page's writer of the session first. Deletes nothing while another page writes it. */
  discardBySession: request<(sessionId: string) => { deleted: number }>('audio:discard-by-session'),
  cleanupCompletedWav: request<(sessionId: string) => WavCleanup>('audio:cleanup-completed-wav'),
  markDiscardPending: request<(filePath: string) => IpcSuccessResult>('audio:mark-discard-pending'),
  clearDiscardPending: request<(filePath: string) => IpcSuccessResult>('audio:clear-discard-pending'),
}

/** The first part fixes the length, since the file may still grow. */
function joinParts(readPart: (key: string, offset: number) => Promise<WavPart | null>) {
  return async (key: string): Promise<Uint8Array<ArrayBuffer> | null> => {
    const first = await readPart(key, 0)
    if (!first) return null
    const whole = new Uint8Array(first.totalBytes)
    whole.set(first.bytes)
    for (let offset = first.bytes.length; offset < whole.length; ) {
      const part = await readPart(key, offset)
      if (!part?.bytes.length) throw new Error('The WAV backup went away while it was being read')
      whole.set(part.bytes.subarray(0, whole.length - offset), offset)
      offset += part.bytes.length
    }
    return whole
  }
}
