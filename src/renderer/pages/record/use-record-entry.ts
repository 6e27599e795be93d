import { knowsWhatLeaves, loadStartEngine } from '@renderer/lib/local-mode/start-engine'
import { RECORD_TABS, useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { suggestInitialLiveLanguage } from '@renderer/meeting/start/live-language'
import { applyLiveHandlerInstall } from '@renderer/meeting/start/live-recording'
import { openMeetingStart, restoreStartChoices } from '@renderer/meeting/start/open-start'
import { handleStartMeeting } from '@renderer/meeting/start/start-meeting'
import { restoreKeptNotes, useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { shouldStartMeetingFromLink } from '@renderer/meeting/state/active-meeting'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import { useEffect, useLayoutEffect } from 'react'

/** Decides what the page opens on: what runs, else what the way in asks for, else what it showed before a reload. */
export function useRecordEntry(): void {
  const navigate = useGoTo()
  useLayoutEffect(openPage, [])
  useEffect(() => forgetRefusal, [])
  useRunningMeetingWins()

  // The parameters leave the address first, so that Back or a reload never opens the microphone.
  useOneTimeParams({ query: ['tab', 'reattach', 'quicknote'] }, async ({ tab, reattach, quicknote }) => {
    const askedTab = RECORD_TABS.find((each) => each === tab)
    if (askedTab) useRecordHubStore.getState().requestFocus('active', askedTab)
    if (askedTab === 'meeting' && !reattach) restoreStartChoices()
    if (reattach) useMeetingStartStore.setState({ isNextMeetingWanted: false })
    if (quicknote !== 'true' || !shouldStartMeetingFromLink(useMeetingStore.getState().status, !!reattach)) return

    openMeetingStart()
    // Sound goes to the cloud only when the person presses Start.
    const mayStart = knowsWhatLeaves() && (await loadStartEngine()) === 'local'
    if (mayStart) await handleStartMeeting({ navigate, engine: 'local' })
  })
}

function openPage(): void {
  const hub = useRecordHubStore.getState()
  hub.hydrateFromSessionStorage()
  applyLiveHandlerInstall()
  const mode = useScreenRecordingStore.getState().globalRecordingMode
  if (mode !== 'none') hub.requestFocus('active', mode)
  else if (useMeetingStore.getState().status !== 'idle') hub.requestFocus('active', 'meeting')

  // Before the start screen is drawn: a link may start a meeting at once.
  if (!useMeetingStartStore.getState().isNextMeetingWanted) restoreStartChoices()
  void restoreKeptNotes()
  void suggestInitialLiveLanguage()
}

function forgetRefusal(): void {
  useStartScreenStore.setState({ problem: null, notReady: null })
}

/**
 * Asking for the next meeting while one runs shows that one, also after its Stop. What is asked for after Stop is shown as
 * soon as the recorder has ended.
 */
function useRunningMeetingWins(): void {
  const isLive = useMeetingStore(({ status }) => isLiveMeetingStatus(status))
  const isStopped = useMeetingSession(({ stoppedAt }) => stoppedAt !== null)
  const isNextMeetingWanted = useMeetingStartStore((start) => start.isNextMeetingWanted)
  const isOnMeetingTab = useRecordHubStore((hub) => hub.activeTab === 'meeting')
  useEffect(() => {
    if (!isLive) return
    if (isNextMeetingWanted && !isStopped) useMeetingStartStore.setState({ isNextMeetingWanted: false })
    if (!isOnMeetingTab) useRecordHubStore.getState().setActiveTab('meeting')
  }, [isLive, isStopped, isNextMeetingWanted, isOnMeetingTab])
}
