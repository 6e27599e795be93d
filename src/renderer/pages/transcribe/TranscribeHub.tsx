import { BannerCard, HelpButton, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { transcribeHubHelp } from '@renderer/components/help/sections'
import { CompactTabBar } from '@renderer/components/page/CompactTabBar'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { type StartTile, StartTiles } from '@renderer/components/recording/StartTiles'
import { UploadPanel } from '@renderer/components/transcribe/files/UploadPanel'
import { SocialMediaPanel } from '@renderer/components/transcribe/link/SocialMediaPanel'
import { CloudImportPanel } from '@renderer/components/transcribe/storage/CloudImportPanel'
import { Tabs, TabsContent } from '@renderer/components/ui/Tabs'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { useT } from '@renderer/lib/i18n'
import { type TranscribeTab, useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { useEscapeToGoBack } from '@renderer/lib/navigation/use-escape-to-go-back'
import { useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import { transcribeWords } from './words'

export default function TranscribeHub() {
  const { t } = useT(transcribeWords)
  const { view, activeTab, requestFocus, setView, hydrateFromSessionStorage } = useTranscribeHubStore()
  const help = useSectionHelp(transcribeHubHelp)
  useLayoutEffect(hydrateFromSessionStorage, [hydrateFromSessionStorage])

  function openTab(tab: TranscribeTab) {
    flushSync(() => requestFocus('active', tab))
    focus('[data-panel-start]')
  }

  function showTiles() {
    flushSync(() => setView('hub'))
    focus(`[data-start-tile=${activeTab}]`)
  }

  return (
    <PageTemplate
      title={t('sidebarTranscribe')}
      subtitle={t('transcribeSubtitle')}
      maxWidth="narrow"
      actions={<HelpButton onClick={help.open} />}
    >
      {view === 'active' && <BannerCard {...transcribeHubHelp} content={transcribeHubHelp.banner} />}
      {view === 'hub' ? <TranscribeCards onSelectTab={openTab} /> : <ActiveView onBack={showTiles} />}
    </PageTemplate>
  )
}

function ActiveView({ onBack }: { onBack(): void }) {
  const { t } = useT(transcribeWords)
  const { activeTab, setActiveTab } = useTranscribeHubStore()
  useEscapeToGoBack(onBack)

  const tabs = [
    { id: 'upload', label: t('transcribeTabUpload') },
    { id: 'social', label: t('transcribeTabSocial') },
    { id: 'cloud', label: t('transcribeTabCloud') },
  ]
  return (
    <Tabs value={activeTab} onValueChange={(tab) => setActiveTab(tab as TranscribeTab)}>
      <CompactTabBar label={t('sidebarTranscribe')} tabs={tabs} backLabel={t('transcribeBack')} onBack={onBack} />
      <TabsContent value={activeTab} tabIndex={-1} className="flex flex-col gap-7 pt-5 outline-none">
        {activeTab === 'upload' && <UploadPanel />}
        {activeTab === 'social' && <SocialMediaPanel />}
        {activeTab === 'cloud' && <CloudImportPanel />}
      </TabsContent>
    </Tabs>
  )
}

function focus(selector: string): void {
  document.querySelector<HTMLElement>(selector)?.focus()
}

const FILE = (
  <>
    <path d="M8 1h22l13 13v22a7 7 0 0 1-7 7H8a7 7 0 0 1-7-7V8a7 7 0 0 1 7-7z" className="stroke-2 stroke-line2" />
    <path d="M9 24v4M15.5 19v14M22 15v21M28.5 20v12M35 24v4" className="stroke-acc2" />
  </>
)

const LINK = (
  <>
    <rect x="1" y="11" width="70" height="22" rx="11" className="stroke-2 stroke-line2" />
    <path d="M13 21v2M20 18.5v7M27 20v4" className="stroke-tx2" />
    <path d="M36 22h23" className="stroke-line2" />
  </>
)

const CLOUD = (
  <>
    <path d="M13 41a12 12 0 0 1-1-24 17 17 0 0 1 33-1 12.5 12.5 0 0 1 0 25z" className="stroke-2 stroke-line2" />
    <path d="M22 24v5M29 19v14M36 23v7" className="stroke-tx2" />
  </>
)

function TranscribeCards({ onSelectTab }: { onSelectTab(tab: TranscribeTab): void }) {
  const { t } = useT(transcribeWords)
  const { isOnline, isReachable } = useNetworkState()
  const tiles: StartTile<TranscribeTab>[] = [
    { id: 'upload', icon: FILE, title: t('transcribeCardUploadTitle'), body: t('transcribeCardUploadSubtitle') },
    { id: 'social', icon: LINK, title: t('transcribeCardSocialTitle'), body: t('transcribeCardSocialSubtitle') },
    {
      id: 'cloud',
      icon: CLOUD,
      title: t('transcribeCardCloudTitle'),
      body: t('transcribeCardCloudSubtitle'),
      unavailableReason: isOnline || isReachable ? undefined : t('transcribeCardCloudOffline'),
    },
  ]
  return <StartTiles tiles={tiles} onPick={onSelectTab} />
}
