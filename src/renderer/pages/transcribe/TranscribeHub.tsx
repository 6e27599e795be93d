import { Coming } from '@renderer/components/page/ComingPage'
import { CompactTabBar } from '@renderer/components/page/CompactTabBar'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { UploadPanel } from '@renderer/components/transcribe/files/UploadPanel'
import { SocialMediaPanel } from '@renderer/components/transcribe/link/SocialMediaPanel'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Tabs, TabsContent } from '@renderer/components/ui/Tabs'
import { useT } from '@renderer/lib/i18n'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { type TranscribeTab, useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { useEscapeToGoBack } from '@renderer/lib/navigation/use-escape-to-go-back'
import { CircleHelp } from 'lucide-react'
import { useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import { TranscribeCards } from './TranscribeCards'
import { transcribeWords } from './words'

export default function TranscribeHub() {
  const { t } = useT(transcribeWords)
  const { view, activeTab, requestFocus, setView, hydrateFromSessionStorage } = useTranscribeHubStore()
  const openPanel = useFramePanels((panels) => panels.open)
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
      actions={
        <IconButton label={t('transcribeHelp')} aria-haspopup="dialog" onClick={() => openPanel('help')}>
          <CircleHelp />
        </IconButton>
      }
    >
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
    { id: 'cloud', label: t('transcribeTabCloud'), disabled: activeTab !== 'cloud' },
  ]
  return (
    <Tabs value={activeTab} onValueChange={(tab) => setActiveTab(tab as TranscribeTab)}>
      <CompactTabBar label={t('sidebarTranscribe')} tabs={tabs} backLabel={t('transcribeBack')} onBack={onBack} />
      <TabsContent value={activeTab} tabIndex={-1} className="flex flex-col gap-7 pt-5 outline-none">
        {activeTab === 'upload' && <UploadPanel />}
        {activeTab === 'social' && <SocialMediaPanel />}
        {activeTab === 'cloud' && (
          <Coming heading={t('transcribeCardCloudTitle')} description={t('transcribeCardCloudComing')} />
        )}
      </TabsContent>
    </Tabs>
  )
}

function focus(selector: string): void {
  document.querySelector<HTMLElement>(selector)?.focus()
}
