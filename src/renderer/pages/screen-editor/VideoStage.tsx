import { ReaderPlayerBar } from '@renderer/components/playback/ReaderPlayerBar'
import { VideoTrimmer } from '@renderer/components/recording/editor/VideoTrimmer'
import { Button } from '@renderer/components/ui/Button'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import type { PlaybackClock } from '@renderer/lib/reader/playback-clock'
import { useMediaState } from '@renderer/lib/reader/use-media-state'
import { type EditedSession, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { mediaAddress } from '@shared/recordings/media-address'
import { minuteClock } from '@shared/time/clock'
import { SECOND, type Seconds } from '@shared/time/durations'
import { Maximize, Pause, Play } from 'lucide-react'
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

interface PlayerControlsProps {
  session: EditedSession
  clock: PlaybackClock
  videoRef: RefObject<HTMLVideoElement | null>
  isTrimStep: boolean
  /** The recording is being sent, transcribed or trimmed. */
  isLocked: boolean
  isTrimming: boolean
  onPlayPause(): void
  onSeek(time: Seconds): void
  onTrim(): void
}

/** Under the video. On the trim step the bar gets a handle at each end. */
export function PlayerControls({ session, clock, videoRef, isTrimStep, isLocked, ...props }: PlayerControlsProps) {
  const { t } = useT(screenEditorWords)
  const { time, isPlaying, duration: played } = useMediaState(clock)
  const { screenshots, trimRange, setTrimRange } = useScreenRecordingStore()
  const duration = played ?? session.duration

  return (
    // The clocks stand at the ends of the bar, on which time runs from left to right everywhere.
    <div className="flex items-start gap-3 rtl:flex-row-reverse">
      <div className="flex h-10 items-center gap-3 rtl:flex-row-reverse">
        <IconButton label={t(isPlaying ? 'readerPause' : 'readerPlay')} shortcut="Space" onClick={props.onPlayPause}>
          {isPlaying ? <Pause className="fill-current" /> : <Play className="fill-current" />}
        </IconButton>
        <time className="min-w-9 text-tx2 tabular-nums">{minuteClock(time)}</time>
      </div>
      {isTrimStep ? (
        <VideoTrimmer
          seed={session.sessionId}
          duration={duration}
          trimRange={trimRange}
          currentTime={time}
          videoRef={videoRef}
          disabled={isLocked}
          onTrimChange={setTrimRange}
        >
          <Button
            size="sm"
            variant={trimRange ? 'main' : 'soft'}
            disabled={!trimRange || isLocked}
            loading={props.isTrimming}
            onClick={props.onTrim}
          >
            {t('screenTrim')}
          </Button>
        </VideoTrimmer>
      ) : (
        <ReaderPlayerBar
          seed={session.sessionId}
          duration={duration}
          currentTime={time}
          pins={screenshots.map(({ timestamp }) => ({ atSec: timestamp / SECOND, kind: 'screenshot' }))}
          onSeek={props.onSeek}
        />
      )}
      <div className="flex h-10 items-center gap-3 rtl:flex-row-reverse">
        <time className="min-w-9 text-tx2 tabular-nums">{minuteClock(duration)}</time>
        <IconButton label={t('readerFullScreen')} onClick={() => void videoRef.current?.requestFullscreen()}>
          <Maximize />
        </IconButton>
      </div>
    </div>
  )
}
