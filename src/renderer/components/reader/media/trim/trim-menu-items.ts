/*
 * Decides whether a recording's menu offers a trim and its undo, in the cloud and on this
 * computer. Each side reduces its own state to two flags, and one shared function builds the
 * entries from them, so both menus look alike. The cloud side relies on a field of unknown shape
 * being read first into its three states.
 */
import type { TrimStatus } from '@bridge/namespaces/offline/trim'
import type { MoreMenuItem } from '@renderer/lib/reader/page'
import type { TranscriptTrim } from '@shared/cloud/transcripts'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { Scissors, Undo2 } from 'lucide-react'

/** Undefined where the cloud does not trim, null for a whole recording. */
export type CloudTrimState = (Omit<TranscriptTrim, 'durationSec'> & { durationSec: number | null }) | null | undefined

interface TrimLabels {
  trim: string
  undo: string
}

interface TrimActions {
  open(): void
  undo(): void
}

export function readCloudTrim(field: unknown): CloudTrimState {
  if (field === undefined) return undefined
  // Null and malformed values count as a whole recording: a trim is offered, an undo is not.
  if (!isRecord(field)) return null
  const { startSec, endSec, durationSec, trimmedAt } = field
  // Negated, rather than `endSec <= startSec`, so that NaN is refused too. A start of 3 with an
  // end of 1 gives null.
  if (typeof startSec !== 'number' || typeof endSec !== 'number' || !(endSec > startSec)) return null
  return {
    startSec,
    endSec,
    durationSec: typeof durationSec === 'number' && durationSec > 0 ? durationSec : null,
    trimmedAt: typeof trimmedAt === 'string' ? trimmedAt : '',
  }
}

interface CloudTrimMenuState {
  transcriptId: string | null
  isOwner: boolean
  trim: CloudTrimState
  online: boolean
  ready: boolean
  working: boolean
}

export function cloudTrimMoreItems(
  state: CloudTrimMenuState,
  labels: TrimLabels,
  actions: TrimActions,
): MoreMenuItem[] {
  const { transcriptId, isOwner, trim, online, ready, working } = state
  // Undefined hides the entries, while null must pass: it offers a trim without an undo.
  if (!transcriptId || !isOwner || trim === undefined) return []
  return itemsOf({ disabled: !online || !ready || working, hasUndo: trim !== null }, labels, actions)
}

interface TrimMenuState {
  clientStagingId: StagingId | null
  isOwner: boolean
  status: TrimStatus | null
  otherWorkRunning: boolean
}

/** Of a recording that cannot be trimmed for another reason than work, choosing an entry says why. */
export function trimMoreItems(state: TrimMenuState, labels: TrimLabels, actions: TrimActions): MoreMenuItem[] {
  const { clientStagingId, isOwner, status, otherWorkRunning } = state
  if (!clientStagingId || !isOwner || !status || status.blocked === 'NOT_LOCAL') return []
  // Only passing work greys the entries out. With `SYNCING`, for one, they can still be chosen.
  const disabled = otherWorkRunning || status.blocked === 'PROCESSING' || status.blocked === 'BUSY'
  return itemsOf({ disabled, hasUndo: status.undo !== null }, labels, actions)
}

/**
 * Both entries share one `disabled`, so an undo can't be started while a trim is barred.
 */
function itemsOf(
  { disabled, hasUndo }: { disabled: boolean; hasUndo: boolean },
  labels: TrimLabels,
  actions: TrimActions,
): MoreMenuItem[] {
  const trim = { id: 'trim', label: labels.trim, icon: Scissors, disabled, onSelect: actions.open }
  const undo = { id: 'trim-undo', label: labels.undo, icon: Undo2, disabled, onSelect: actions.undo }
  return hasUndo ? [trim, undo] : [trim]
}
