import type { MessageKey } from '@renderer/lib/i18n'
import type { CloudTrimBlock } from '@shared/cloud/trims'
import type { trimWords } from './words'

type TrimWord = MessageKey<typeof trimWords>

const REFUSALS: Record<string, TrimWord> = {
  NOT_LOCAL: 'v2TrimBlockedNotLocal',
  PROCESSING: 'v2TrimBlockedProcessing',
  SYNCING: 'v2TrimBlockedSyncing',
  NOT_SAVED: 'v2TrimBlockedNotSaved',
  BUSY: 'v2TrimBlockedBusy',
  NO_MEDIA: 'v2TrimNoMedia',
  NOTHING: 'v2TrimNothingToUndo',
}

const CLOUD_REFUSALS: Record<CloudTrimBlock, TrimWord> = {
  PROCESSING: 'v2TrimBlockedProcessing',
  NO_LENGTH: 'v2TrimBlockedNoLength',
}

/** Why this computer did not trim a recording, or did not undo that. */
export function trimRefusalKey(code: string, undoing: boolean): TrimWord {
  return REFUSALS[code] ?? (undoing ? 'v2TrimUndoFailed' : 'v2TrimFailed')
}

/** Why the cloud can't trim a recording now. */
export function cloudTrimRefusalKey(blocked: string): TrimWord {
  return CLOUD_REFUSALS[blocked as CloudTrimBlock] ?? 'v2TrimFailed'
}
