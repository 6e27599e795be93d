import { CompactTabBar } from '@renderer/components/page/CompactTabBar'
import { MeetingStart } from '@renderer/components/recording/meeting/MeetingStart'
import { ScreenRecordingTab } from '@renderer/components/recording/screen/ScreenRecordingTab'
import { Tabs, TabsContent } from '@renderer/components/ui/Tabs'
import { isFocusLost } from '@renderer/components/ui/take-lost-focus'
import { useT } from '@renderer/lib/i18n'
import { RECORD_TABS, type RecordTab, useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { focusPage } from '@renderer/lib/navigation/page-focus'
import { useEscapeToGoBack } from '@renderer/lib/navigation/use-escape-to-go-back'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useEffect } from 'react'
import { LiveView } from './LiveView'
import { recordWords } from './words'

const TAB_NAMES = { meeting: 'recordTabMeeting', live: 'recordTabLive', screen: 'recordTabScreen' } as const
const LOCKS = { none: null, meeting: null, live: 'recordStopLiveFirst', screen: 'recordStopScreenFirst' } as const

export function ActiveView({ onBack }: { onBack(): void }) {
  const { t } = useT(recordWords)
  const { activeTab, setActiveTab } = useRecordHubStore()
  const mode = useScreenRecordingStore((recording) => recording.globalRecordingMode)
  const lock = LOCKS[mode]
  useEscapeToGoBack(() => lock || onBack())
  // What led to another tab may have been on the one before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each tab
  useEffect(() => {
    if (isFocusLost()) focusPage()
  }, [activeTab])

  // Every recording starts on the Meeting tab. The others are there while they run, or when a link asks for them.
  const tabs = RECORD_TABS.filter((tab) => ['meeting', activeTab, mode].includes(tab)).map((id) => {
    const isLocked = lock !== null && id !== activeTab && id !== mode
    return { id, label: t(TAB_NAMES[id]), disabled: isLocked, title: isLocked ? t(lock) : undefined }
  })
  return (
    <Tabs value={activeTab} onValueChange={(tab) => setActiveTab(tab as RecordTab)}>
      <CompactTabBar label={t('sidebarRecord')} tabs={tabs} backLabel={t('recordBack')} onBack={onBack} />
      <TabsContent value={activeTab} tabIndex={-1} className="pt-5 outline-none">
        {activeTab === 'meeting' && <MeetingStart />}
        {activeTab === 'live' && <LiveView />}
        {activeTab === 'screen' && <ScreenRecordingTab />}
      </TabsContent>
    </Tabs>
  )
}
