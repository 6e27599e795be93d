import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { ensureAIConsent } from '@renderer/lib/consent'
import { useAIConsentStatus } from '@renderer/lib/consent/use-consent'
import { slot, useT, withElementAfter, withNodes } from '@renderer/lib/i18n'
import { markDefaultAiModelChosen } from '@renderer/lib/local-mode/default-ai-choice'
import { CLOUD_AI_MODEL, isLocalAiModel, LOCAL_AI_MODEL_AUTO } from '@renderer/lib/local-mode/default-ai-model'
import { useHardwareProfile } from '@renderer/lib/local-mode/hardware'
import { localModeHero, useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { useLocalMinutesPerHour } from '@renderer/lib/local-mode/speed'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { useDesktopSetting } from '@renderer/lib/settings'
import { normalizeSyncLevel, SYNC_LEVELS } from '@shared/recordings/levels'
import { useState } from 'react'
import { FirstFileButton } from '../models/FirstFileButton'
import { MeetingsHere } from '../models/MeetingsHere'
import { useLocalModelCatalog } from '../models/use-catalog'
import { DesktopSegments, DesktopSelect, DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { updateDesktopSetting } from '../save-setting'
import { useLocalModePage } from './pages'
import { localTabWords } from './words'

const AI_CHOICES = [
  { value: 'this-computer', title: 'localAiHere', body: 'localAiHereBody' },
  { value: 'cloud', title: 'localAiCloud', body: 'localAiCloudBody' },
] as const

const LIVE_PREVIEW_MODES = ['auto', 'on', 'off'] as const

const ROWS: Record<string, string> = { keep: '#ds-keep', 'default-ai': '[data-segment=default-ai] [aria-checked=true]' }

/** Other pages lead to a row by its name. */
function focusRow(name: unknown): void {
  document.querySelector<HTMLElement>(ROWS[String(name)] ?? 'none')?.focus()
}

export function Overview() {
  const { t } = useT(localTabWords)
  const { showLocalMode } = useShowLocalMode()
  useOneTimeParams({ query: ['setting'] }, ({ setting }) => focusRow(setting))
  return (
    <>
      <OverviewHero />
      <SettingsCard title={t('localDefaultsTitle')}>
        <SettingsRows>
          <KeepRow />
          <DefaultAiRow />
        </SettingsRows>
      </SettingsCard>
      <SettingsCard title={t('localMeetingsTitle')}>
        <SettingsRows>
          <LivePreviewRow />
          <SummaryRow />
          <CloudCheckRow />
        </SettingsRows>
      </SettingsCard>
      <AiChoiceCard />
      <Card as="div" className="px-6 py-4">
        <DesktopToggle
          id="show-local-mode"
          label={t('localShow')}
          description={t('localShowNote')}
          checked={showLocalMode}
          onChange={(isShown) => updateDesktopSetting('show_local_mode', `${isShown}`)}
        />
      </Card>
    </>
  )
}

function KeepRow() {
  const { t } = useT(localTabWords)
  const level = normalizeSyncLevel(useDesktopSetting('offline_default_sync_level'))
  // For that check, the cloud gets the sound.
  const isChecked = useDesktopSetting('local_cloud_check_after_meeting') === 'true'
  const [isOpen, setOpen] = useState(false)
  const change = (
    <Button
      variant="link"
      size="sm"
      aria-label={`${t('localKeepChange')}: ${t('localKeep')}`}
      onClick={() => setOpen(true)}
    >
      {t('localKeepChange')}
    </Button>
  )
  return (
    <DesktopSelect
      id="keep"
      open={isOpen}
      onOpenChange={setOpen}
      label={t('localKeep')}
      description={
        <>
          <span className="block">{withElementAfter(t('localKeepLine', { level }), change)}</span>
          {level === 'text' && !isChecked && t('localKeepStaysHere')}
        </>
      }
      value={level}
      options={SYNC_LEVELS.map((value) => ({ value, label: t('localKeepName', { level: value }) }))}
      onChange={(chosen) => updateDesktopSetting('offline_default_sync_level', chosen)}
    />
  )
}

function DefaultAiRow() {
  const { t } = useT(localTabWords)
  const isLocal = isLocalAiModel(useDesktopSetting('offline_default_ai_model'))
  const { catalog } = useLocalModelCatalog()
  const lacksModel = isLocal && catalog?.llm.every(({ inUse }) => !inUse)
  const isKeptHere = normalizeSyncLevel(useDesktopSetting('offline_default_sync_level')) === 'local'
  const mayCloudWrite = useDesktopSetting('local_recordings_ai') === 'cloud' && !isKeptHere
  // For whoever has declined cloud AI, the model on this computer writes it all the same.
  const isOnRequest = useAIConsentStatus() !== 'denied' && !isLocal && !mayCloudWrite
  return (
    <DesktopSegments
      id="default-ai"
      label={t('localDefaultAi')}
      description={
        lacksModel ? (
          <span className="text-warn">{t('localDefaultAiMissing')}</span>
        ) : (
          t(isOnRequest ? 'localDefaultAiOnRequest' : 'localDefaultAiNote')
        )
      }
      value={isLocal ? LOCAL_AI_MODEL_AUTO : CLOUD_AI_MODEL}
      options={[
        { value: CLOUD_AI_MODEL, label: t('localCloud') },
        { value: LOCAL_AI_MODEL_AUTO, label: t('localThisComputer') },
      ]}
      onChange={(model) => {
        if (isLocalAiModel(model)) markDefaultAiModelChosen()
        return updateDesktopSetting('offline_default_ai_model', model)
      }}
    />
  )
}

function LivePreviewRow() {
  const { t } = useT(localTabWords)
  const stored = useDesktopSetting('local_live_preview')
  const mode = LIVE_PREVIEW_MODES.find((value) => value === stored) ?? 'auto'
  return (
    <DesktopSegments
      id="live-preview"
      label={t('localLivePreview')}
      description={t('localLivePreviewNote', { mode })}
      value={mode}
      options={LIVE_PREVIEW_MODES.map((value) => ({ value, label: t('localLivePreviewName', { mode: value }) }))}
      onChange={(chosen) => updateDesktopSetting('local_live_preview', chosen)}
    />
  )
}

function SummaryRow() {
  const { t } = useT(localTabWords)
  return (
    <DesktopToggle
      id="summary-after-meeting"
      label={t('localSummaryAfter')}
      description={t('localSummaryAfterNote')}
      checked={useDesktopSetting('local_summary_after_meeting') !== 'false'}
      onChange={(isOn) => updateDesktopSetting('local_summary_after_meeting', `${isOn}`)}
    />
  )
}

function CloudCheckRow() {
  const { t } = useT(localTabWords)
  const keepsAllHere = normalizeSyncLevel(useDesktopSetting('offline_default_sync_level')) === 'local'

  async function change(isOn: boolean) {
    if (isOn && !(await ensureAIConsent(t('localCloudCheckConsent')))) return
    await updateDesktopSetting('local_cloud_check_after_meeting', `${isOn}`)
  }

  return (
    <DesktopToggle
      id="cloud-check-after-meeting"
      label={t('localCloudCheck')}
      description={t(keepsAllHere ? 'localCloudCheckNotHere' : 'localCloudCheckNote')}
      checked={useDesktopSetting('local_cloud_check_after_meeting') === 'true'}
      onChange={change}
    />
  )
}

function AiChoiceCard() {
  const { t } = useT(localTabWords)
  const chosen = useDesktopSetting('local_recordings_ai') === 'cloud' ? 'cloud' : 'this-computer'
  return (
    <SettingsCard title={t('localAiTitle')}>
      <RadioGroup
        aria-label={t('localAiTitle')}
        value={chosen}
        onValueChange={(value) => updateDesktopSetting('local_recordings_ai', value)}
        className="-mt-1 grid grid-cols-[repeat(auto-fit,minmax(13rem,1fr))] gap-3"
      >
        {AI_CHOICES.map(({ value, title, body }) => (
          <RadioCard key={value} value={value} data-local-ai-option={value}>
            <span className="font-label">{t(title)}</span>
            <span className="text-pretty text-small text-tx2">{t(body)}</span>
          </RadioCard>
        ))}
      </RadioGroup>
      <p className="text-pretty text-small text-tx2">
        {withNodes(t('localTabChatNote', { here: slot('here') }), {
          here: <Badge variant="secondary">{t('localTabLocalOnly')}</Badge>,
        })}
      </p>
    </SettingsCard>
  )
}

const HERO_TEXTS = {
  ready: { title: 'localHeroReady', body: 'localHeroReadyBody' },
  downloading: { title: 'localHeroDownloading', body: 'localHeroDownloadingBody' },
  setup: { title: 'localHeroSetup', body: 'localHeroSetupBody' },
} as const

/** Whether Local Mode is ready, and the next step. It names no model and no hardware. */
function OverviewHero() {
  const { t } = useT(localTabWords)
  const [, open] = useLocalModePage()
  const readiness = useOfflineReadiness()
  if (!readiness.loaded) return <Skeleton className="h-44 rounded-card" />

  const hero = localModeHero(readiness)
  const { title, body } = HERO_TEXTS[hero.kind]
  const percent = hero.kind === 'downloading' ? hero.percent : null
  return (
    <Card tier={2} data-local-mode={hero.kind} className="flex flex-wrap items-start gap-x-5 gap-y-3 p-6">
      <LogoBars
        size="lg"
        state={hero.kind === 'downloading' ? 'talking' : 'still'}
        className={cn(hero.kind === 'setup' && 'text-line2')}
      />
      <div className="min-w-0 flex-1 basis-72">
        <h2 className="font-strong text-lead tabular-nums">
          {percent === null ? t(title) : t('localHeroDownloadingPercent', { percent })}
        </h2>
        <p className="mt-0.5 text-pretty text-tx2">{t(body)}</p>
        <ComputerLine />
        {hero.kind === 'ready' && <MeetingsHere />}
        {hero.kind === 'downloading' && (
          <ProgressBar tone="accent" label={t(title)} value={percent} className="mt-4 h-1.5" />
        )}
        <div className="mt-4 flex flex-wrap gap-2">
          {hero.kind === 'ready' && <FirstFileButton />}
          <Button variant={hero.kind === 'setup' ? 'main' : 'soft'} onClick={() => open('models')}>
            {t(hero.kind === 'setup' ? 'localHeroSetUp' : 'localAllModels')}
          </Button>
        </div>
      </div>
    </Card>
  )
}

function ComputerLine() {
  const { t } = useT(localTabWords)
  const { profile } = useHardwareProfile()
  const count = useLocalMinutesPerHour()
  return (
    <p className="mt-1 min-h-lh text-small text-tx3">
      {profile &&
        joinLine(
          t(profile.hasAccelerator ? 'localComputerFast' : 'localComputerSteady'),
          count !== null && t('localComputerPace', { count }),
        )}
    </p>
  )
}
