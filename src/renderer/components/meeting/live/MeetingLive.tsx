import { cn } from '@renderer/components/ui/cn'
import { useLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import { useMeetingScreenLive } from '@renderer/meeting/screen/live-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { setLiveLocalMeetingQuiet } from '@renderer/meeting/state/quiet-meeting'
import { type ReactNode, useEffect } from 'react'
import { AuroraCanvas } from './AuroraCanvas'
import { CaptureBanners } from './banners/CaptureBanners'
import { LiveHeader } from './header/LiveHeader'
import { SpeakerStrip } from './header/SpeakerStrip'
import { LiveVoicesBar } from './LiveVoicesBar'
import { PreviewNotice } from './PreviewNotice'
import { LivePanelRow } from './panel/LivePanelRow'
import { WarningRow } from './warnings/WarningRow'

const FRAME_CLASSES = 'mx-auto w-full max-w-736 px-gutter'

function readMeetingLevel(): number {
  // The light would be filmed, too.
  if (useMeetingScreenLive.getState().live) return 0
  const { micLevel, systemLevel } = useMeetingStore.getState()
  return Math.max(micLevel, systemLevel)
}

export interface MeetingLiveProps {
  title: ReactNode
  /** Pause and Stop. */
  controls: ReactNode
  /** Further banners. */
  warnings?: ReactNode
  transcript: ReactNode
  notes: ReactNode
  /** Stands at the end of the row above the notes. */
  notesTools?: ReactNode
  ask: ReactNode
  /** Each new value shows Ask and puts the cursor there. */
  askRequest?: number
  /** Lays out transcript, notes and Ask in another way, as the notes panel does. */
  renderBody?(slots: LiveBodySlots): ReactNode
}

export type LiveBodySlots = Pick<MeetingLiveProps, 'transcript' | 'notes' | 'notesTools' | 'ask'>

/** The page of a running meeting. It fills a flex column, and takes all that is not a slot from the stores. */
export function MeetingLive({ title, controls, warnings, transcript, renderBody, ...panel }: MeetingLiveProps) {
  const isLocal = useMeetingStore((meeting) => meeting.isOfflineMode)
  const isPreviewAside = useLivePreviewPace((pace) => pace.steppedAside) && isLocal
  const body = { ...panel, transcript: isPreviewAside ? <PreviewNotice /> : transcript }

  useEffect(() => {
    setLiveLocalMeetingQuiet(isLocal)
    return () => setLiveLocalMeetingQuiet(false)
  }, [isLocal])

  return (
    <div className="@container flex min-h-0 flex-1 flex-col">
      <AuroraCanvas readLevel={readMeetingLevel} />
      <div className={cn(FRAME_CLASSES, 'relative @4xl:pt-5 pt-3.5')}>
        <LiveHeader title={title} controls={controls} />
      </div>
      {/* It scrolls only when banners leave a low window too little room. Stop stays in sight. */}
      <div
        className={cn(
          FRAME_CLASSES,
          'relative flex min-h-0 flex-1 flex-col @4xl:gap-3.5 gap-2.5 overflow-y-auto @4xl:pt-3.5 pt-2.5 @4xl:pb-5 pb-3.5',
        )}
      >
        <WarningRow>
          <CaptureBanners />
          {warnings}
        </WarningRow>
        <div className="flex min-w-0 flex-wrap items-center justify-end gap-x-3 gap-y-1">
          <SpeakerStrip />
          <LiveVoicesBar />
        </div>
        {renderBody ? renderBody(body) : <LivePanelRow {...body} />}
      </div>
    </div>
  )
}
