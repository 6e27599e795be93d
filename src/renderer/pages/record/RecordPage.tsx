import { ComingHub } from '@renderer/components/page/ComingHub'
import { Coming } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { RECORD_TABS, useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { useMeetingScreenStore } from '@renderer/lib/screen/meeting-screen'
import { useLayoutEffect } from 'react'
import { recordWords } from './words'

const WORDS = { meeting: 'comingRecordMeeting', live: 'comingRecordLive', screen: 'comingRecordScreen' } as const

export default function RecordPage() {
  const { t } = useT(recordWords)
  const { view, activeTab, requestFocus, hydrateFromSessionStorage } = useRecordHubStore()
  const isWithScreen = useMeetingScreenStore((screen) => screen.enabled)
  const tab = view === 'active' ? activeTab : 'meeting'

  useLayoutEffect(hydrateFromSessionStorage, [hydrateFromSessionStorage])
  useOneTimeParams({ query: ['tab', 'reattach', 'quicknote'] }, (params) => {
    const askedTab = RECORD_TABS.find((each) => each === params.tab)
    if (askedTab) requestFocus('active', askedTab)
  })

  return (
    <ComingHub
      title={t('sidebarRecord')}
      tabs={RECORD_TABS}
      labelOf={(each) => t(`${WORDS[each]}Tab`)}
      activeTab={tab}
      onTabChange={(next) => requestFocus('active', next)}
    >
      <Coming
        heading={t(`${WORDS[tab]}Title`)}
        description={t(tab === 'meeting' && isWithScreen ? 'comingRecordMeetingScreenBody' : `${WORDS[tab]}Body`)}
      />
    </ComingHub>
  )
}
