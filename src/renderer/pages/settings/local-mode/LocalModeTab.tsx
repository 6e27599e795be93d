import { keepFocusInside } from '@renderer/components/ui/keep-focus-inside'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { useT } from '@renderer/lib/i18n'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { LocalModelsPage } from '../models/LocalModelsPage'
import { ReadyChip } from '../models/option-parts'
import { Advanced } from './Advanced'
import { Overview } from './Overview'
import { LOCAL_MODE_PAGES, type LocalModePage, useLocalModePage } from './pages'
import { LocalTryCard } from './try/LocalTryCard'
import { localTabWords } from './words'

const CONTENTS = { overview: Overview, models: LocalModelsPage, try: LocalTryCard, advanced: Advanced }

export function LocalModeTab() {
  const { t } = useT(localTabWords)
  const [current, open] = useLocalModePage()
  const Content = CONTENTS[current]
  return (
    <Tabs
      ref={keepFocusInside}
      value={current}
      onValueChange={(page) => open(page as LocalModePage)}
      className="flex flex-col gap-4"
    >
      <div className="-mt-1 flex flex-wrap items-center justify-between gap-x-6">
        <TabsList aria-label={t('localPages')}>
          {LOCAL_MODE_PAGES.map((page) => (
            <TabsTrigger key={page} value={page} data-local-page={page}>
              {t('localPageName', { page })}
            </TabsTrigger>
          ))}
        </TabsList>
        <StateChip />
      </div>
      <TabsContent key={current} value={current} tabIndex={-1} className="flex flex-col gap-4 outline-none">
        <Content />
      </TabsContent>
    </Tabs>
  )
}

function StateChip() {
  const { t } = useT(localTabWords)
  const readiness = useOfflineReadiness()
  if (!readiness.loaded) return null
  const { kind } = localModeHero(readiness)
  return (
    <span role="status" data-local-chip={kind} className="flex text-small text-tx2">
      {kind === 'ready' ? <ReadyChip /> : t(kind === 'setup' ? 'v2ShellLocalNotSetUp' : 'v2ShellLocalSettingUp')}
    </span>
  )
}
