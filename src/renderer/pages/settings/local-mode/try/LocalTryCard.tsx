import { Button } from '@renderer/components/ui/Button'
import { inOwnLanguage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { installSet, SMART_PICKS_ENGINE_ID } from '@renderer/lib/local-mode/install-set'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useFileSttModel } from '@renderer/lib/local-mode/speech-model'
import { useFastModeSetting } from '@renderer/lib/local-mode/speed'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { useDesktopSetting } from '@renderer/lib/settings'
import { CatalogPlaceholder } from '../../models/CatalogPlaceholder'
import { CurrentDownload } from '../../models/CurrentDownload'
import { type LocalModelCatalog, testModelOption } from '../../models/catalog'
import { useLocalModelCatalog } from '../../models/use-catalog'
import { useOptionName } from '../../models/use-option-name'
import { DesktopSegments, DesktopToggle, SettingsRows } from '../../rows'
import { SettingsCard } from '../../SettingsCard'
import { updateDesktopSetting } from '../../save-setting'
import { TestRunner } from './TestRunner'
import { tryWords } from './words'

/** Lets a person try transcription on this computer. It sends nothing anywhere. */
export function LocalTryCard() {
  const { t } = useT(tryWords)
  const { engine, loaded } = useOfflineReadiness()
  const sttModelId = useFileSttModel()
  const { catalog } = useLocalModelCatalog()
  const content =
    engine && sttModelId ? (
      <TestRunner sttModelId={sttModelId} />
    ) : (
      loaded && catalog && <SetupBlock catalog={catalog} />
    )
  return (
    <>
      {content ? (
        <SettingsCard title={t('localTryTitle')} note={t('localTryNote')}>
          {content}
        </SettingsCard>
      ) : (
        <CatalogPlaceholder />
      )}
      <OptionsCard />
    </>
  )
}

function SetupBlock({ catalog }: { catalog: LocalModelCatalog }) {
  const { t } = useT(tryWords)
  const nameOf = useOptionName()
  const { engine, modelsDownloading } = useOfflineReadiness()
  const option = catalog.transcription.find(({ inUse }) => inUse) ?? testModelOption(catalog)
  if (!option) return null

  const isHere = option.status === 'ready'
  const isComing = option.status === 'queued' || option.status === 'downloading'
  const missing = [...(engine ? [] : [SMART_PICKS_ENGINE_ID]), ...(isHere ? [] : option.modelIds)]
  return (
    <div data-local-try-setup className="flex flex-col gap-4 rounded-row bg-muted p-4">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
        <p className="min-w-0 flex-1 basis-56 text-pretty">
          {t(isHere ? 'localTryNeedsEngine' : 'localTryNeedsModel', {
            name: nameOf(option),
            size: formatModelSize(option.sizeBytes),
          })}
        </p>
        <Button
          data-local-try-get-ready
          variant="main"
          loading={engine ? isComing : modelsDownloading}
          onClick={() => installSet(missing)}
        >
          {t('localTryGetReady')}
        </Button>
      </div>
      {option.error && (
        <p role="alert" className="wrap-anywhere text-bad text-small">
          {inOwnLanguage(option.error)}
        </p>
      )}
      <CurrentDownload catalog={catalog} />
    </div>
  )
}

function OptionsCard() {
  const { t } = useT(tryWords)
  const { fastMode, picked } = useFastModeSetting()
  const skipsSilence = useDesktopSetting('vad_enabled') !== 'false'
  return (
    <SettingsCard title={t('localTryOptions')}>
      <SettingsRows>
        <DesktopSegments
          id="speed"
          label={t('localTrySpeed')}
          description={
            picked
              ? t('localTryPicked', { choice: t(fastMode ? 'localTryFaster' : 'localTryBetter') })
              : t('localTrySpeedNote')
          }
          value={`${fastMode}` as const}
          options={[
            { value: 'false', label: t('localTryBetter') },
            { value: 'true', label: t('localTryFaster') },
          ]}
          onChange={(isFast) => updateDesktopSetting('offline_fast_mode', isFast)}
        />
        <DesktopToggle
          id="silence"
          label={t('localTrySilence')}
          description={t('localTrySilenceNote')}
          checked={skipsSilence}
          onChange={(isOn) => updateDesktopSetting('vad_enabled', `${isOn}`)}
        />
      </SettingsRows>
    </SettingsCard>
  )
}
