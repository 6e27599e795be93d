import type { RetranscribeRun, TranscriptDetail } from '@shared/cloud/transcripts'

/** Transcribed while they were recorded, in short pieces. A file is heard as a whole from the start. */
const LIVE_SOURCE_TYPES = ['meeting', 'live']

interface ImproveAccuracyArgs {
  owner: boolean
  mediaId: string | null
  sourceType: string
  mediaStatus: TranscriptDetail['mediaStatus']
  noSavedAudio: boolean
  qualityCheck: { retranscribe?: RetranscribeRun | null } | null | undefined
  /** Offer it again after a run that ended well. */
  allowAfterFinished: boolean
}

export function canOfferImproveAccuracy(args: ImproveAccuracyArgs): boolean {
  if (!args.owner || !args.mediaId || !LIVE_SOURCE_TYPES.includes(args.sourceType)) return false
  if ((args.mediaStatus && args.mediaStatus !== 'completed') || args.noSavedAudio) return false
  const run = args.qualityCheck?.retranscribe
  if (!run || run.status === 'failed') return true
  // A search for the speakers has heard no words anew.
  return run.status === 'completed' && (args.allowAfterFinished || run.purpose === 'speakers')
}
