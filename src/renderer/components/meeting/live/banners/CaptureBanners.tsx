/*
 * Draws the warnings about a running meeting's capture: a lost source, a stalled local backup and
 * a reconnection. `CaptureBanners` reads the meeting store and hands plain values to its banners,
 * which draw nothing while their condition is false. The lost sources form a group of their own,
 * so that another page can show just these as strips. Both banners in that group also pass their
 * title to `useToldOutside`, or null while there is nothing to tell.
 */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import type { CaptureState } from '@renderer/lib/live/capture-state'
import { useToldOutside } from '@renderer/lib/notify/outside'
import { dismissMacSystemAudio, useMacSystemAudioStore } from '@renderer/meeting/capture/mac-system-audio-watch'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { RefreshCw } from 'lucide-react'
import { captureWords } from './words'

/**
 * With 'all-ended' no source is left, so it shares the text of a recording that had only a
 * microphone: nothing is heard until one is connected.
 */
const DEGRADED_KEYS = {
  'mic-ended': 'degradedSourceMic',
  'system-ended': 'degradedSourceSystem',
  'all-ended': 'degradedSourceOnlyMic',
} as const

/** What is wrong with the running meeting's capture, the most serious first. */
export function CaptureBanners() {
  // Used twice: it shows the backup's own banner, and it takes from the reconnecting banner the
  // sentence that sound is still being recorded on this computer.
  const isStalled = useMeetingStore((meeting) => meeting.localBackupStalled)
  const isReconnecting = useMeetingStore((meeting) => meeting.isReconnecting)
  const attempt = useMeetingStore((meeting) => meeting.reconnectAttempt)
  return (
    <>
      {/* These stay in sight when the others are folded away. */}
      <div className="contents" data-urgent>
        <LostSourceBanners variant="card" />
      </div>
      <LocalBackupStalledBanner visible={isStalled} />
      <ReconnectingBanner visible={isReconnecting} attempt={attempt} isStored={!isStalled} />
    </>
  )
}

/** The other pages show them as strips. */
export function LostSourceBanners({ variant }: { variant: BannerVariant }) {
  const isDegraded = useMeetingStore((meeting) => meeting.audioSourceDegraded)
  const reason = useMeetingStore((meeting) => meeting.audioSourceDegradedReason)
  // Any source other than 'both' counts as a microphone alone, which settles the title whatever
  // the reason is.
  const hasSystem = useMeetingStore((meeting) => meeting.source === 'both')
  return (
    <>
      <DegradedSourceBanner variant={variant} visible={isDegraded} reason={reason} isOnlySource={!hasSystem} />
      <MacSystemAudioBanner variant={variant} />
    </>
  )
}

type BannerVariant = 'card' | 'strip'

interface DegradedSourceProps {
  variant?: BannerVariant
  visible: boolean
  reason?: CaptureState['audioSourceDegradedReason']
  /** The microphone is recorded alone. */
  isOnlySource: boolean
}

export function DegradedSourceBanner({ variant, visible, reason, isOnlySource }: DegradedSourceProps) {
  const { t } = useT(captureWords)
  const key = reason ? DEGRADED_KEYS[reason] : 'degradedSourceUnknown'
  // `isOnlySource` outranks the reason: with it, even 'mic-ended' gives the text that nothing is
  // heard, because no computer sound is left to record.
  const title = t(isOnlySource ? 'degradedSourceOnlyMic' : key)
  // Called while the banner is hidden too, since a hook must not stand behind a condition.
  useToldOutside(visible ? title : null)
  return visible && <NotificationBanner variant={variant} intent="warning" title={title} />
}

export function LocalBackupStalledBanner({ visible }: { visible: boolean }) {
  const { t } = useT(captureWords)
  return visible && <NotificationBanner intent="warning" title={t('localBackupStalled')} />
}

interface ReconnectingProps {
  visible: boolean
  attempt?: number
  /** False while the disk takes no sound. */
  isStored: boolean
}

/**
 * With `attempt` at 0, its default, `count` is false and the title falls back to the plain one.
 * With 3, the visible title carries the number.
 */
export function ReconnectingBanner({ visible, attempt = 0, isStored }: ReconnectingProps) {
  const { t } = useT(captureWords)
  if (!visible) return null
  // A screen reader would read out every attempt, and there may be hundreds.
  const count = attempt > 0 && (
    <>
      <span className="sr-only">{t('reconnectingTitle')}</span>
      <span aria-hidden>{t('reconnectingTitleAttempt', { attempt })}</span>
    </>
  )
  return (
    <NotificationBanner
      intent="info"
      icon={RefreshCw}
      className="motion-safe:[&>svg]:animate-spin"
      title={count || t('reconnectingTitle')}
      body={isStored && t('reconnectingBody')}
    />
  )
}

function MacSystemAudioBanner({ variant }: { variant: BannerVariant }) {
  const { t } = useT(captureWords)
  // The flag comes from the macOS watch's own store. `CaptureStrips` starts that watch, and this
  // banner only reads the result.
  const isShowing = useMacSystemAudioStore((guard) => guard.showing)
  useToldOutside(isShowing ? t('macSystemAudioTitle') : null)
  if (!isShowing) return null
  return (
    <NotificationBanner
      variant={variant}
      intent="warning"
      title={t('macSystemAudioTitle')}
      body={t('macSystemAudioBody')}
      onDismiss={dismissMacSystemAudio}
    />
  )
}
