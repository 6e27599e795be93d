import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { installedMemoryGB } from '@renderer/lib/local-mode/hardware'
import { installSet, SMART_PICKS_ENGINE_ID } from '@renderer/lib/local-mode/install-set'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import type { OfflineModelKind } from '@shared/models/catalogue'
import { useId } from 'react'
import { CatalogPlaceholder } from './CatalogPlaceholder'
import { ModelOptionCard } from './ModelOptionCard'
import type { LocalModelOption } from './option'
import { OPTION_COLUMNS, STAT_COLUMNS } from './option-parts'
import { SmartPicksCard } from './SmartPicksCard'
import { StreamingModelsSection } from './StreamingModelsSection'
import { useLocalModelCatalog } from './use-catalog'
import { useOptionName } from './use-option-name'
import { modelWords } from './words'

export function LocalModelsPage() {
  const { t } = useT(modelWords)
  const nameOf = useOptionName()
  const { catalog, hardware } = useLocalModelCatalog()
  const { engine, loaded, modelsDownloading } = useOfflineReadiness()
  if (!catalog || !loaded) return <CatalogPlaceholder />

  const lacksEngine = !engine && !modelsDownloading && catalog.transcription.some(({ status }) => status === 'ready')
  const has = installedMemoryGB(hardware?.ramTotalGB ?? 0)
  const hiddenNotes = (kind: OfflineModelKind) =>
    catalog.hidden
      .filter((option) => option.kind === kind)
      .map((option) => t('v2LocalHiddenModel', { name: nameOf(option), needs: option.needsGb, has }))

  return (
    <>
      {lacksEngine && (
        <NotificationBanner
          intent="warning"
          title={t('localEngineMissing')}
          body={t('localEngineMissingBody')}
          action={{ label: t('localEngineInstall'), onClick: () => installSet([SMART_PICKS_ENGINE_ID]) }}
        />
      )}
      {hardware && <SmartPicksCard catalog={catalog} hardware={hardware} />}
      <Section
        title={t('localSectionSpeech')}
        options={[...catalog.transcription, ...catalog.diarization]}
        notes={hiddenNotes('transcription')}
      />
      <Section title={t('localSectionLlm')} options={catalog.llm} notes={hiddenNotes('llm')} />
      <Section title={t('localSectionLanguages')} options={catalog.languageModels} notes={[]} />
      <StreamingModelsSection options={catalog.streaming} />
    </>
  )
}

function Section({ title, options, notes }: { title: string; options: LocalModelOption[]; notes: string[] }) {
  const { t } = useT(modelWords)
  const titleId = useId()
  if (options.length + notes.length === 0) return null
  const isRanked = options.some(({ speed }) => speed)
  return (
    <Card aria-labelledby={titleId} className="@container/models px-6 pb-2">
      <div className={cn(OPTION_COLUMNS, 'items-baseline pb-2.5')}>
        <h2 id={titleId} className="font-strong text-head">
          {title}
        </h2>
        <div aria-hidden className={cn(STAT_COLUMNS, 'text-note text-tx3 @max-2xl/models:hidden')}>
          <span>{isRanked && t('localSpeed')}</span>
          <span>{isRanked && t('localAccuracy')}</span>
          <span>{t('localSize')}</span>
        </div>
      </div>
      <ul className="*:border-t">
        {options.map((option) => (
          <ModelOptionCard key={option.id} option={option} />
        ))}
        {notes.map((note) => (
          <li key={note} className="py-3 text-small text-tx3">
            {note}
          </li>
        ))}
      </ul>
    </Card>
  )
}
