/** Which address the reader's player gets: the copy on this computer while it plays, else the cloud's. */

import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import type { MediaStatus } from '@shared/cloud/sessions'
import type { TranscriptStatus } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import { useEffect, useRef } from 'react'

export interface PlayerSourceInput {
  localUrl: string | null
  /** It has failed to play since the recording was opened. */
  localUnreadable: boolean
  localMimeType: string | null
  cloudIsVideo: boolean
  /** The page shows it with its picture. */
  isVideoMedia: boolean
  isLocalOnly: boolean
  mediaUrl: string | null
  cloudAudioSrc: string | null
}

export function pickPlayerSource(input: PlayerSourceInput): string | null {
  const { localUrl, mediaUrl, cloudIsVideo } = input
  if (!localUrl || input.localUnreadable) return cloudIsVideo ? mediaUrl : (input.cloudAudioSrc ?? mediaUrl)
  if (input.isLocalOnly) return localUrl
  // Of a synced screen recording, only the sound may be here.
  const lacksPicture = cloudIsVideo && input.isVideoMedia && !isVideoType(input.localMimeType)
  return (lacksPicture && mediaUrl) || localUrl
}

function isVideoType(mimeType: string | null | undefined): boolean {
  return mimeType?.startsWith('video') ?? false
}

/** True for a recording of which only the text was kept, or whose sound never arrived. */
export function isAudioUnavailable(
  media: Pick<Media, 'error_text' | 'storage_path' | 'status'> | null,
  transcriptStatus: TranscriptStatus | null,
  audioUrl: string | null,
  videoUrl: string | null,
): boolean {
  if (media?.error_text?.startsWith('audio_never_uploaded:')) return true
  if (media?.storage_path?.startsWith('transcript-only/')) return true
  const status: TranscriptStatus | MediaStatus | undefined = transcriptStatus ?? media?.status
  return status === 'completed' && !audioUrl && !videoUrl
}

type AudioPath = 'local_first' | 'local_unreadable' | 'cloud_only' | 'no_url'

interface AudioPathInput {
  transcriptId: string
  /** Null until it is known whether there is a copy here. */
  local: { mimeType: string | null } | false | null
  localUnreadable: boolean
  hasMediaUrl: boolean
  isUnavailable: boolean
}

/** Leaves one breadcrumb for each change of the place that the sound comes from. */
export function useAudioPathBreadcrumbs(input: AudioPathInput): void {
  const last = useRef<AudioPath>(null)
  useEffect(() => {
    if (input.local === null) return
    const path = audioPathOf(input)
    if (path === last.current) return
    last.current = path
    recordAudioPath(path, input)
  })
}

function audioPathOf({ local, localUnreadable, hasMediaUrl }: AudioPathInput): AudioPath {
  if (local) return localUnreadable ? 'local_unreadable' : 'local_first'
  return hasMediaUrl ? 'cloud_only' : 'no_url'
}

function recordAudioPath(path: AudioPath, { transcriptId, local, hasMediaUrl, isUnavailable }: AudioPathInput): void {
  if (path === 'local_first') {
    const mimeType = local ? local.mimeType : null
    offlineAudioBreadcrumb('offline_audio_local_first_used', { transcriptId, mimeType, cloudUrlAvailable: hasMediaUrl })
  } else if (path === 'cloud_only' && isUnavailable) {
    offlineAudioBreadcrumb('offline_audio_local_missing_fell_back_to_cloud', { transcriptId, hasMediaUrl }, 'warning')
  } else if (path === 'cloud_only') {
    offlineAudioBreadcrumb('offline_audio_cloud_only', { transcriptId })
  }
}

export function offlineAudioBreadcrumb(
  message: string,
  data: Record<string, unknown>,
  level: 'info' | 'warning' | 'error' = 'info',
): void {
  addBreadcrumb({ category: 'offline.audio', level, message, data })
  console[level === 'info' ? 'info' : 'warn']('[OfflineAudio]', message, data)
}
