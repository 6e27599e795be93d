import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { inOwnLanguage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { installSet } from '@renderer/lib/local-mode/install-set'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { joinSentences } from '@shared/text/sentences'
import { separatorBetween } from '@shared/text/transcript-find'
import { chooseLiveModel } from './live-model'
import { OptionAction } from './OptionAction'
import type { LocalModelOption } from './option'
import { AccuracyDots, FitBadge, OPTION_COLUMNS, STAT_COLUMNS, Stat } from './option-parts'
import { useOptionName } from './use-option-name'
import { modelWords } from './words'

export function ModelOptionCard({ option }: { option: LocalModelOption }) {
  const { t } = useT(modelWords)
  const name = useOptionName()(option)
  const { speed, accuracy, update } = option
  const canCaption = option.purpose !== null || option.kind === 'streaming-asr'
  return (
    <li
      data-model-option={option.id}
      data-status={option.status}
      className={cn(OPTION_COLUMNS, 'items-center gap-y-2 py-3')}
    >
      <div className="flex flex-col items-start gap-0.5 text-pretty text-small @max-2xl/models:col-span-full">
        <h3 className="font-label text-ui">{name}</h3>
        <p className="text-tx2">
          <Purpose option={option} />
        </p>
        <Facts option={option} />
        {option.status === 'failed' && (
          <p role="alert" className="wrap-anywhere text-bad">
            {option.error ? inOwnLanguage(option.error) : t('localDownloadFailed')}
          </p>
        )}
        {canCaption && option.status === 'ready' && !option.liveInUse && (
          <Button variant="link" size="sm" onClick={() => chooseLiveModel(option.id)}>
            {t('localUseForLive')}
          </Button>
        )}
        {update && (
          <Button variant="link" size="sm" onClick={() => installSet([update.modelId])}>
            {t('localUpdate', { size: formatModelSize(update.sizeBytes) })}
          </Button>
        )}
      </div>
      <dl className={STAT_COLUMNS}>
        <Stat label={t('localSpeed')}>{speed && t('localSpeedName', { speed })}</Stat>
        <Stat label={t('localAccuracy')}>{accuracy && <AccuracyDots count={accuracy} />}</Stat>
        <Stat label={t('localSize')}>{formatModelSize(option.sizeBytes)}</Stat>
      </dl>
      <OptionAction option={option} name={name} />
    </li>
  )
}

function Purpose({ option: { kind, purpose, speed, language } }: { option: LocalModelOption }) {
  const { t } = useT(modelWords)
  if (kind === 'transcription' && language === 'da') return <DanishModelNote />
  if (kind === 'diarization') return t('localSpeakersNote')
  if (kind === 'llm') return t('localLlmNote', { speed: speed ?? '' })
  if (!purpose) return null
  const name = t('localPurpose', { purpose })
  const note = t('localPurposeNote', { purpose })
  return (
    <>
      <span className="text-tx">{name}</span>
      {separatorBetween(name, note)}
      {note}
    </>
  )
}

function Facts({ option }: { option: LocalModelOption }) {
  const { t } = useT(modelWords)
  const { pick, inUse, liveInUse, kind, languages, memoryGb, fit } = option
  const use = inUse && kind !== 'diarization' && t(kind === 'llm' ? 'localUsedForAi' : 'localUsedForFiles')
  const isMultilingual = languages !== null && languages > 1
  return (
    <p className="mt-0.5 flex flex-wrap items-center gap-x-2 gap-y-1 text-tx3">
      {pick && <Badge variant="outline">{t('localPick')}</Badge>}
      {joinLine(isMultilingual && t('localLanguages', { count: languages }), t('localMemory', { memory: memoryGb }))}
      {(kind === 'transcription' || kind === 'llm') && <FitBadge fit={fit} />}
      {use && <Badge variant="secondary">{use}</Badge>}
      {liveInUse && <Badge variant="secondary">{t('localUsedForLive')}</Badge>}
    </p>
  )
}

const LINKS = [
  { href: 'https://www.apache.org/licenses/LICENSE-2.0', label: 'v2LocalDanishModelLicenceLink' },
  { href: 'https://huggingface.co/FORNstudio/eckermann', label: 'v2LocalDanishModelCredit' },
] as const

function DanishModelNote() {
  const { t } = useT(modelWords)
  return (
    <>
      {joinSentences(t('v2LocalDanishModelHint'), t('v2LocalDanishModelLicence'))}
      <span className="flex flex-wrap gap-x-4">
        {LINKS.map(({ href, label }) => (
          <a
            key={href}
            href={href}
            target="_blank"
            rel="noreferrer"
            className="rounded-mark text-acctx underline-offset-3 hover:underline"
          >
            {t(label)}
          </a>
        ))}
      </span>
    </>
  )
}
