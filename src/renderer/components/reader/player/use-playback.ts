import { launchValues } from '@renderer/lib/desktop'
import { isLocalMediaAddress } from '@renderer/lib/media/address'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { prepareTranscriptAudio } from '@renderer/lib/transcript/media-requests'
import type { Media } from '@shared/cloud/uploads'
import { useEffect, useRef, useState } from 'react'
import {
  isAudioUnavailable,
  offlineAudioBreadcrumb,
  pickPlayerSource,
  useAudioPathBreadcrumbs,
} from './playback-source'
import { isSameObject, runPrepareAudioCycle } from './prepare-audio'
import { hasCloudVideo, isOnlyTextInCloud, useRecordingMedia } from './use-recording-media'

/** `elsewhere`: only its text is in the account. */
type PlaybackState = 'loading' | 'ready' | 'preparing' | 'failed' | 'elsewhere' | 'silent'

export interface Playback {
  source: string | null
  isVideo: boolean
  state: PlaybackState
  onError(media: HTMLMediaElement): void
  /** The source plays, so a later failure is a new one. */
  onLoaded(): void
  /** Begins anew with what failed, as after a lost line. Null where that cannot help. */
  retry: (() => void) | null
  /** How often that was done. */
  retries: number
}

/** The address that the player plays, and the way back to sound when one fails. */
export function usePlayback(recording: OpenRecording): Playback {
  const { id, onlyHere, kept, detail } = recording
  const found = useRecordingMedia(recording)
  const { local, cloud, isLoading, hasFailed, renewCloud } = found
  /** The address of a local copy that failed to play. A trim or its undo gives the copy another one. */
  const [failedLocalUrl, setFailedLocalUrl] = useState<string | null>(null)
  /** Takes the place of the address that the cloud's record named first. */
  const [cloudSource, setCloudSource] = useState<string | null>(null)
  const [hasPictureFailed, setPictureFailed] = useState(false)
  const [recovery, setRecovery] = useState<'none' | 'running' | 'failed'>('none')
  const [retries, setRetries] = useState(0)
  const wasRenewed = useRef(false)
  const [signal] = useState({ cancelled: false })
  useEffect(() => {
    signal.cancelled = false
    return () => {
      signal.cancelled = true
    }
  }, [signal])

  const mediaUrl = useFirstOfObject(cloud?.originalVideoUrl ?? cloud?.downloadUrl ?? null)
  const audioUrl = useFirstOfObject(cloud?.audioDownloadUrl ?? null)
  const cloudIsVideo = hasCloudVideo(cloud) && !hasPictureFailed
  const localCopy = local || null
  const localUnreadable = localCopy !== null && localCopy.url === failedLocalUrl
  const isUnavailable = isAudioUnavailable(cloud, detail.status, audioUrl, mediaUrl)
  const source = pickPlayerSource({
    localUrl: localCopy?.url ?? null,
    localUnreadable,
    localMimeType: localCopy?.mimeType ?? (localCopy?.isVideo ? 'video/webm' : null),
    cloudIsVideo,
    isVideoMedia: cloudIsVideo,
    isLocalOnly: onlyHere !== null,
    mediaUrl: isUnavailable ? null : (cloudSource ?? mediaUrl),
    cloudAudioSrc: isUnavailable ? null : (cloudSource ?? audioUrl),
  })
  const isLocal = source !== null && isLocalMediaAddress(source)
  const isVideo = isLocal ? localCopy?.isVideo === true : cloudIsVideo

  useAudioPathBreadcrumbs({
    transcriptId: id,
    local: isLoading ? null : local,
    localUnreadable,
    hasMediaUrl: mediaUrl !== null,
    isUnavailable,
  })

  function onError(media: HTMLMediaElement) {
    const errorCode = media.error?.code ?? null
    const errorMessage = media.error?.message ?? null
    if (isLocal) {
      const data = { transcriptId: id, errorCode, errorMessage, hasCloudFallback: mediaUrl !== null }
      offlineAudioBreadcrumb('offline_audio_local_unreadable', data, 'warning')
      setFailedLocalUrl(source)
    } else if (source && isVideo) {
      void recoverPicture(source)
    } else if (source) {
      const { networkState, readyState } = media
      console.error('[TranscriptDetail] Cloud audio playback error:', {
        errorCode,
        errorMessage,
        networkState,
        readyState,
      })
      void recover(source, media.error?.code)
    }
  }

  /** Addresses expire. True when a new one was found, which now plays. */
  async function renewAddress(failedSrc: string, addressIn: (media: Media) => string | undefined) {
    const media = wasRenewed.current ? null : await renewCloud().catch(() => null)
    const renewed = media && addressIn(media)
    if (signal.cancelled || !renewed || renewed === failedSrc) return false
    wasRenewed.current = true
    setCloudSource(renewed)
    return true
  }

  /** A picture that cannot be shown leaves the sound. */
  async function recoverPicture(failedSrc: string) {
    if (await renewAddress(failedSrc, (media) => media.originalVideoUrl ?? media.downloadUrl)) return
    setCloudSource(null)
    setPictureFailed(true)
  }

  async function recover(failedSrc: string, errorCode: number | undefined) {
    setRecovery('running')
    const isRenewed = await renewAddress(failedSrc, (media) => media.audioDownloadUrl ?? media.downloadUrl)
    if (signal.cancelled) return
    if (isRenewed) return setRecovery('none')
    // Nothing but a read may name a recording that the person keeps private.
    if (kept === 'local') return setRecovery('failed')
    const result = await runPrepareAudioCycle({
      transcriptId: id,
      errorCode,
      failedSrc,
      request: prepareTranscriptAudio,
      resolveUrl: (url) => new URL(url, launchValues.cloud.apiUrl).href,
      signal,
    })
    if (result.kind === 'cancelled') return
    if (result.kind === 'failed') console.warn('[TranscriptDetail] no playable sound:', result.reason)
    else setCloudSource(result.src)
    setRecovery(result.kind === 'ready' ? 'none' : 'failed')
  }

  function retry() {
    wasRenewed.current = false
    setCloudSource(null)
    setPictureFailed(false)
    setRecovery('none')
    setRetries((count) => count + 1)
    if (!cloud) void renewCloud()
  }

  return {
    source,
    isVideo,
    state: stateOf(),
    retry: recovery === 'failed' || hasFailed ? retry : null,
    retries,
    onError,
    onLoaded() {
      wasRenewed.current = false
    },
  }

  function stateOf(): PlaybackState {
    if (recovery === 'running') return 'preparing'
    if (recovery === 'failed') return 'failed'
    if (source) return 'ready'
    if (isLoading) return 'loading'
    if (localUnreadable || hasFailed) return 'failed'
    return isOnlyTextInCloud(found) ? 'elsewhere' : 'silent'
  }
}

/** Every read of the cloud's record signs its addresses anew, and a player that gets another one starts over. */
function useFirstOfObject(address: string | null): string | null {
  const [held, setHeld] = useState(address)
  if (address === held || (address && held && isSameObject(address, held))) return held
  setHeld(address)
  return address
}
