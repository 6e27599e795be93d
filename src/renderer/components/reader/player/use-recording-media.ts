import { desktop, logFailure } from '@renderer/lib/desktop'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { getMedia } from '@renderer/lib/upload/requests'
import type { Media } from '@shared/cloud/uploads'
import type { StagingId } from '@shared/ids'
import { mediaAddress } from '@shared/recordings/media-address'
import { useQuery } from '@tanstack/react-query'
import { isAudioUnavailable } from './playback-source'

export interface LocalCopy {
  url: string
  /** Null for a recording that was made here, whose file the player recognises by itself. */
  mimeType: string | null
  isVideo: boolean
}

export interface RecordingMedia {
  /** False when this computer has no copy; null until that is known. */
  local: LocalCopy | false | null
  cloud: Media | null
  isLoading: boolean
  /** The cloud's record could not be read, so there may well be sound. */
  hasFailed: boolean
  /** Reads the cloud's record again: its addresses expire. */
  renewCloud(): Promise<Media | null>
}

/** Where the sound and picture of the open recording can be played from. */
export function useRecordingMedia({ id, here, inAccount, detail: { mediaId } }: OpenRecording): RecordingMedia {
  const local = useQuery({
    queryKey: queryKeys.localMedia(here ?? id),
    queryFn: () => (here ? findStagingCopy(here) : findTranscriptCopy(id)),
    staleTime: Infinity,
  })
  const cloud = useQuery({
    queryKey: queryKeys.cloudMedia(mediaId),
    queryFn: () => getMedia(mediaId),
    enabled: inAccount !== null && Boolean(mediaId),
    staleTime: Infinity,
  })
  return {
    local: local.data ?? null,
    cloud: cloud.data ?? null,
    isLoading: local.isLoading || cloud.isLoading,
    hasFailed: cloud.isLoadingError,
    renewCloud: async () => (await cloud.refetch()).data ?? null,
  }
}

/** Only its text went to the cloud, so the cloud cannot listen to it again. False while that is not known. */
export function isOnlyTextInCloud({ cloud }: RecordingMedia): boolean {
  const picture = cloud?.originalVideoUrl ?? cloud?.downloadUrl ?? null
  return cloud !== null && isAudioUnavailable(cloud, 'completed', cloud.audioDownloadUrl ?? null, picture)
}

/** Beside its sound, or as the only file. */
export function hasCloudVideo(media: Media | null): boolean {
  return Boolean(media?.originalVideoUrl || (media?.downloadUrl && !media.audioDownloadUrl))
}

async function findStagingCopy(stagingId: StagingId): Promise<LocalCopy | false> {
  const reply = await desktop.offline.queue.getAudioPath(stagingId).catch(logFailure('[TranscriptDetail] local sound:'))
  return reply?.ok ? { url: reply.fileUrl, mimeType: null, isVideo: reply.isVideo === true } : false
}

async function findTranscriptCopy(transcriptId: string): Promise<LocalCopy | false> {
  const reply = await desktop.transcript.hasLocalAudio(transcriptId).catch(logFailure('[TranscriptDetail] local copy:'))
  if (!reply?.ok || !reply.hasLocal) return false
  const { mimeType = null, sizeBytes } = reply
  const url = mediaAddress({ kind: 'transcript', transcriptId }, sizeBytes)
  return { url, mimeType, isVideo: mimeType?.startsWith('video') ?? false }
}
