import type { ClipRequest } from '@bridge/namespaces/clip'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { Media } from '@shared/cloud/uploads'
import { AppError } from '@shared/errors'
import { hasCloudVideo, type RecordingMedia } from '../player/use-recording-media'
import type { ClipMode } from './clip-range'

/** The file to cut: the one on this computer, unless it lacks the picture. Rejects when there is none. */
export async function resolveClipSource(
  { here, inAccount }: OpenRecording,
  media: RecordingMedia,
  mode: ClipMode,
): Promise<ClipRequest['source']> {
  const { local } = media
  if (local && (mode === 'audio' || local.isVideo)) {
    return here ? { kind: 'staging', id: here } : { kind: 'transcript', id: inAccount ?? '' }
  }
  const url = inAccount && (await freshCloudAddress(media, mode))
  if (!url) throw new AppError('no_source', `The recording has no ${mode}`)
  return { kind: 'remote', url }
}

/** Addresses expire, so a page that has been open for long needs a new one. */
export async function freshCloudAddress(media: RecordingMedia, mode: ClipMode): Promise<string | null> {
  return cloudAddress((await media.renewCloud()) ?? media.cloud, mode)
}

export function cloudAddress(media: Media | null, mode: ClipMode): string | null {
  const own = mode === 'video' ? media?.originalVideoUrl : media?.audioDownloadUrl
  return own ?? media?.downloadUrl ?? null
}

/** Which kinds of file the recording can give. */
export function availableModes({ local, cloud }: RecordingMedia): ClipMode[] {
  const hasVideo = local ? local.isVideo || hasCloudVideo(cloud) : hasCloudVideo(cloud)
  const hasAny = Boolean(local) || cloudAddress(cloud, 'audio') !== null
  return [...(hasAny ? (['audio'] as const) : []), ...(hasVideo ? (['video'] as const) : [])]
}
