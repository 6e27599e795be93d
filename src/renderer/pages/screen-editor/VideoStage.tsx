import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import type { PlaybackClock } from '@renderer/lib/reader/playback-clock'
import { mediaAddress } from '@shared/recordings/media-address'
import { type RefObject, type SyntheticEvent, useState } from 'react'
import { Picture } from './Picture'
import { screenEditorWords } from './words'

const WIDE = 16 / 9

interface VideoStageProps {
  sessionId: string
  /** Another file, as after a trim, is loaded anew. */
  path: string | null
  clock: PlaybackClock
  videoRef: RefObject<HTMLVideoElement | null>
  onClick(): void
}

export function VideoStage({ sessionId, path, clock, videoRef, onClick }: VideoStageProps) {
  const { t } = useT(screenEditorWords)
  const [failedPath, setFailedPath] = useState<string | null>(null)
  const [aspect, setAspect] = useState(WIDE)
  const follow = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) => clock.publish(currentTarget)
  if (failedPath !== null && failedPath === path) {
    return (
      <EmptyState
        role="alert"
        className="m-auto"
        title={t('screenEditorVideoFailed')}
        description={t('screenEditorVideoFailedBody')}
      />
    )
  }
  return (
    <Picture aspect={aspect}>
      {/* biome-ignore lint/a11y/useMediaCaption: its words come after it is sent */}
      <video
        ref={videoRef}
        aria-label={t('screenEditorVideo')}
        src={mediaAddress({ kind: 'recording', sessionId }, path ?? '')}
        preload="auto"
        className="absolute inset-0 size-full object-contain"
        onClick={onClick}
        onPlay={follow}
        onPause={follow}
        onEnded={follow}
        onSeeking={follow}
        onSeeked={follow}
        onTimeUpdate={follow}
        onDurationChange={follow}
        onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) =>
          setAspect(videoWidth / videoHeight || WIDE)
        }
        onError={() => setFailedPath(path)}
      />
    </Picture>
  )
}
