/** Whether the sound of a recording that waits to be recovered is really there. */

interface PresenceProbe {
  /** Null when it could not be checked. */
  exists?: boolean | null
  sizeBytes?: number | null
  /** The size of a file that holds only its header. */
  headerBytes?: number
}

type PresenceVerdict = 'present' | 'missing' | 'no-audio' | 'unverifiable'
type VanishReason = 'audio-file-missing' | 'audio-file-empty'
/** A WAV that a crash cut short, a finished WAV, a browser backup, or a save that did not end. */
export type RecoverableKind = 'disk-active' | 'disk-completed' | 'indexeddb' | 'sqlite-queue'

/** What a row claims of its sound. */
export interface SoundClaim {
  /** The same in every scan. */
  rowKey: string
  sessionId: string
  kind: RecoverableKind
  sizeBytes: number | null
}

export interface VanishedRecord extends Omit<SoundClaim, 'sizeBytes'> {
  claimedSizeBytes: number | null
  probedSizeBytes: number | null
  reason: VanishReason
  verdict: PresenceVerdict
}

export function classifyAudioPresence({ exists, sizeBytes, headerBytes }: PresenceProbe): PresenceVerdict {
  if (typeof exists !== 'boolean') return 'unverifiable'
  if (!exists) return 'missing'
  const size = measured(sizeBytes)
  return size === null || size > (measured(headerBytes) ?? 0) ? 'present' : 'no-audio'
}

function vanishReasonFor(verdict: PresenceVerdict): VanishReason | null {
  if (verdict === 'missing') return 'audio-file-missing'
  return verdict === 'no-audio' ? 'audio-file-empty' : null
}

function reconcileDisplaySize(recordedBytes: number | null, probe: PresenceProbe): number | null {
  return measured(probe.sizeBytes) ?? recordedBytes
}

export function isDiskWavKind(kind: string): boolean {
  return kind === 'disk-active' || kind === 'disk-completed'
}

export function countPresentDiskWavs(rows: readonly Pick<SoundClaim, 'kind'>[]): number {
  return rows.filter(({ kind }) => isDiskWavKind(kind)).length
}

export function partitionByAudioPresence<Row extends SoundClaim>(
  rows: readonly Row[],
  probeOf: (row: Row) => PresenceProbe,
): { offered: Row[]; vanished: VanishedRecord[] } {
  const offered: Row[] = []
  const vanished: VanishedRecord[] = []
  for (const row of rows) {
    const probe = attempt(() => probeOf(row))
    const verdict = classifyAudioPresence(probe)
    const reason = vanishReasonFor(verdict)
    if (reason) vanished.push({ ...claimOf(row), probedSizeBytes: measured(probe.sizeBytes), reason, verdict })
    else offered.push({ ...row, sizeBytes: reconcileDisplaySize(row.sizeBytes, probe) })
  }
  return { offered, vanished }
}

/** Rows that the last scan offered and that went without the person's doing. Only a file can. */
export function detectDisappearedRecords(
  offeredBefore: readonly SoundClaim[],
  freshKeys: Iterable<string>,
  resolvedKeys: Iterable<string>,
): VanishedRecord[] {
  const accountedFor = new Set([...freshKeys, ...resolvedKeys])
  const records: VanishedRecord[] = []
  for (const row of offeredBefore) {
    if (accountedFor.has(row.rowKey) || !isDiskWavKind(row.kind)) continue
    accountedFor.add(row.rowKey)
    records.push({ ...claimOf(row), probedSizeBytes: null, reason: 'audio-file-missing', verdict: 'missing' })
  }
  return records
}

function claimOf({ rowKey, sessionId, kind, sizeBytes }: SoundClaim) {
  return { rowKey, sessionId, kind, claimedSizeBytes: sizeBytes }
}

function attempt(probe: () => PresenceProbe): PresenceProbe {
  try {
    return probe()
  } catch {
    return { exists: null, sizeBytes: null }
  }
}

function measured(bytes: number | null | undefined): number | null {
  return typeof bytes === 'number' && Number.isFinite(bytes) ? bytes : null
}
