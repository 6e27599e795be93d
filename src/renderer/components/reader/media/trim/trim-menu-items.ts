import { getT } from '@renderer/lib/i18n'
import type { MoreMenuItem } from '@renderer/lib/reader/page'
import type { TranscriptTrim } from '@shared/cloud/transcripts'
import { isRecord } from '@shared/json'
import { Scissors, Undo2 } from 'lucide-react'
import { trimWords } from './words'

/** Undefined where the cloud does not trim, null for a whole recording. */
export type CloudTrimState = (Omit<TranscriptTrim, 'durationSec'> & { durationSec: number | null }) | null | undefined

export function readCloudTrim(field: unknown): CloudTrimState {
  if (field === undefined) return undefined
  if (!isRecord(field)) return null
  const { startSec, endSec, durationSec, trimmedAt } = field
  if (typeof startSec !== 'number' || typeof endSec !== 'number' || !(endSec > startSec)) return null
  return {
    startSec,
    endSec,
    durationSec: typeof durationSec === 'number' && durationSec > 0 ? durationSec : null,
    trimmedAt: typeof trimmedAt === 'string' ? trimmedAt : '',
  }
}

interface TrimMenu {
  disabled: boolean
  hasUndo: boolean
  onTrim(): void
  onUndo(): void
}

export function trimMenuItems({ disabled, hasUndo, onTrim, onUndo }: TrimMenu): MoreMenuItem[] {
  const { t } = getT(trimWords)
  const trim = { id: 'trim', label: t('v2TrimMenu'), icon: Scissors, disabled, onSelect: onTrim }
  const undo = { id: 'trim-undo', label: t('v2TrimUndoMenu'), icon: Undo2, disabled, onSelect: onUndo }
  return hasUndo ? [trim, undo] : [trim]
}
