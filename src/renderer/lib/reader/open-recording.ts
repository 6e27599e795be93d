/** The recording that the reader shows, in the form in which every part of the page receives it. */
import type { LocalFallbackSummary } from '@bridge/namespaces/transcript'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import type { SyncScope } from '@shared/cloud/transcripts'
import { copiesOf, type RecordingCopies } from '@shared/recordings/copies'
import { nameSpeakersInList, nameSpeakersInText, namesInWriting } from '@shared/speakers/names'
import type { Seconds } from '@shared/time/durations'

export type KeptAt = 'local' | 'cloud'

export interface OpenRecording extends RecordingCopies {
  /** What the page was opened with. Requests, stores and links name the recording by it. */
  id: string
  detail: RecordingDetail
  /** Where its corrections are made: speakers that got a name later are still "Speaker B" there. */
  storedSummary: string
  title: string
  duration: Seconds
  /** `local` also for a recording of the cloud that the person keeps private: no request may name it in its body. */
  kept: KeptAt
  /** Its text is in the account by now, and the page is about to take its id there. */
  hasMoved?: boolean
  /** Where a change of its words, names, notes and items is saved. Null when this person can only read it. */
  savesTo: KeptAt | null
  /** Somebody else shared it with this person. */
  isRecipient: boolean
  /** What this computer holds beside the detail. */
  fallback: LocalFallbackSummary | null
}

export function toOpenRecording(
  id: string,
  detail: RecordingDetail,
  { title, fallback }: { title: string; fallback: LocalFallbackSummary | null },
): OpenRecording {
  const copies = copiesOf({ id, clientStagingId: fallback?.hasFiles ? fallback.stagingId : detail.clientStagingId })
  const kept = keptAt(copies.onlyHere !== null, detail.syncScope)
  const isRecipient = !detail.isOwner && detail.isSharedRecipient === true
  const names = namesInWriting(detail.speakers)
  const { local, chaptersLlm } = detail
  return {
    id,
    ...copies,
    detail: {
      ...detail,
      clientStagingId: copies.here,
      oneLinerSummary: nameSpeakersInText(detail.oneLinerSummary, names),
      summaryMarkdown: nameSpeakersInText(detail.summaryMarkdown, names),
      sentimentMarkdown: nameSpeakersInText(detail.sentimentMarkdown, names),
      // Whoever changes an owner starts from what is stored.
      actionItems: detail.actionItems.map((item) => ({ ...item, action: nameSpeakersInText(item.action, names) })),
      chaptersLlm: chaptersLlm && nameSpeakersInList(chaptersLlm, names),
      local: local && { ...local, chapters: nameSpeakersInList(local.chapters, names) },
    },
    storedSummary: [detail.oneLinerSummary, detail.summaryMarkdown].filter(Boolean).join('\n'),
    title,
    duration: detail.duration as Seconds,
    kept,
    savesTo: copies.onlyHere ? 'local' : kept === 'local' || !detail.isOwner ? null : 'cloud',
    isRecipient,
    fallback,
  }
}

/** Whether the summary is this computer's: the account may have another one by now. */
export function isWrittenHere({ onlyHere, detail, fallback }: OpenRecording): boolean {
  const text = nameSpeakersInText(fallback?.enrichmentEnhancedContent ?? null, namesInWriting(detail.speakers))
  return onlyHere !== null || (Boolean(text) && text === detail.summaryMarkdown)
}

/** Not while the voices of a recording on this computer are still told apart: they get other labels then. */
export function canNameSpeakers({ savesTo, detail }: Pick<OpenRecording, 'savesTo' | 'detail'>): boolean {
  return savesTo === 'cloud' || (savesTo === 'local' && !detail.speakersPending)
}

export function keptAt(isLocalId: boolean, syncScope: SyncScope | null | undefined): KeptAt {
  return isLocalId || syncScope === 'local' || syncScope === 'private' ? 'local' : 'cloud'
}
