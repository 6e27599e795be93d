import { RecoveryBanner } from '@renderer/components/meeting/banners/recovery/RecoveryBanner'
import { MeetingNotesApp } from '@renderer/components/meeting/window/MeetingNotesApp'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { AuroraLights } from '@renderer/components/ui/AuroraLights'
import { isFocusLost } from '@renderer/components/ui/take-lost-focus'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { useT } from '@renderer/lib/i18n'
import { type RecordTab, useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { focusPage } from '@renderer/lib/navigation/page-focus'
import { openMeetingStart, openScreenStart } from '@renderer/meeting/start/open-start'
import { isKeptForNotesPage, registerMeetingPage } from '@renderer/meeting/state/meeting-page'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import { memo, useDeferredValue, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { ActiveView } from './ActiveView'
import { RecordCards } from './RecordCards'
import { RECORD_HUB_SIDE_FROM, RecordHubSide } from './RecordHubSide'
import { RecordNotices } from './RecordNotices'
import { useRecordEntry } from './use-record-entry'
import { recordWords } from './words'

const DEVICES_FIRST_MS = 150

export default function RecordPage() {
  useRecordEntry()
  const shownId = useShownMeetingId()
  const meetingSessionId = useAreDevicesFirst(shownId) ? null : shownId
  // A start that fails before that explains itself here all the same.
  useEffect(() => (shownId ? registerMeetingPage() : undefined), [shownId])
  // It also takes away the notes in which the person is typing. On a button the next blank would press it.
  useEffect(() => {
    if (!meetingSessionId && isFocusLost()) focusPage()
  }, [meetingSessionId])
  return meetingSessionId ? <MeetingNotesApp key={meetingSessionId} /> : <RecordingModes />
}

/**
 * The page of a meeting takes as long to draw as the devices take to open, and would hold them up. So it waits for them.
 * Beside a slow one it is drawn in small steps. Afterwards it comes in one go, because typing holds up the steps.
 */
function useAreDevicesFirst(meetingId: string | null): boolean {
  const isOpening = useMeetingStore(({ awaitingCapture, status }) => awaitingCapture && isLiveMeetingStatus(status))
  const [isSlow, setSlow] = useState(false)
  useEffect(() => {
    if (!isOpening) return
    const timer = setTimeout(setSlow, DEVICES_FIRST_MS, true)
    return () => {
      clearTimeout(timer)
      setSlow(false)
    }
  }, [isOpening])
  const drawnBesideId = useDeferredValue(isSlow ? meetingId : null)
  return isOpening && drawnBesideId !== meetingId
}

/** A running meeting has the page to itself. One that stopped here keeps it until the next is asked for. */
function useShownMeetingId(): string | null {
  const isNextMeetingWanted = useMeetingStartStore((start) => start.isNextMeetingWanted)
  const isOnMeetingTab = useRecordHubStore((hub) => hub.activeTab === 'meeting')
  return useMeetingStore(({ status, meetingSessionId }) => {
    const isKept = isOnMeetingTab && !isNextMeetingWanted && !isKeptForNotesPage(meetingSessionId)
    return isLiveMeetingStatus(status) || isKept ? meetingSessionId : null
  })
}

function openTile(tile: RecordTab): void {
  if (tile === 'screen') openScreenStart()
  else openMeetingStart(tile === 'live' ? 'microphone' : undefined)
}

const RecordingModes = memo(function RecordingModes() {
  const { t } = useT(recordWords)
  const { view, setView } = useRecordHubStore()
  const { width, ref } = useOwnWidth()
  const hasSide = view === 'hub' && width >= RECORD_HUB_SIDE_FROM

  function showTiles() {
    flushSync(() => setView('hub'))
    document.querySelector<HTMLElement>('[data-start-tile]')?.focus()
  }

  return (
    <div ref={ref} className="relative flex min-h-0 flex-1 flex-col">
      <AuroraLights />
      <PageTemplate title={t('sidebarRecord')} subtitle={t('recordSubtitle')} maxWidth={hasSide ? 'wider' : 'narrow'}>
        <RecordNotices />
        <RecoveryBanner />
        {view === 'active' ? (
          <ActiveView onBack={showTiles} />
        ) : (
          <div className="flex items-start gap-8">
            <div className="min-w-0 flex-1">
              <RecordCards onPick={openTile} />
            </div>
            {hasSide && <RecordHubSide />}
          </div>
        )}
      </PageTemplate>
    </div>
  )
})
