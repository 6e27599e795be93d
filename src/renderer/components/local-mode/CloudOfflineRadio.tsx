import { Badge } from '@renderer/components/ui/Badge'
import { cn } from '@renderer/components/ui/cn'
import { RadioCard, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import { useCloudCanTranscribe } from '@renderer/lib/live/cloud/readiness'
import { useLocalMinutesPerHour } from '@renderer/lib/local-mode/speed'
import { Cloud, Laptop, type LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { engineWords } from './engine-words'
import {
  OFFLINE_LOCK_COPY,
  type OfflineVisualState,
  type RoutingChoice,
  type RoutingInputs,
  resolveVisualState,
} from './routing-state'
import { localModeViewWords } from './words'

interface CloudOfflineRadioProps extends RoutingInputs {
  onChange(choice: RoutingChoice): void
  onDownloadingClick?(): void
  variant?: 'compact' | 'cards'
  cloudNote?: string
  localNote?: string
}

/** The choice between the cloud and this computer. It never reports this computer while that cannot be used. */
export function CloudOfflineRadio(props: CloudOfflineRadioProps) {
  const { value, onChange, onSetupClick, onDownloadingClick, variant = 'compact', cloudNote, localNote } = props
  const { t } = useT(localModeViewWords)
  const engine = useT(engineWords)
  const canCloudTranscribe = useCloudCanTranscribe()
  const state = resolveVisualState(props)
  const isUsable = state.kind === 'ready' || state.kind === 'selectable'
  const lockReason = state.kind === 'locked-other' ? state.reason : undefined

  function choose(choice: RoutingChoice) {
    if (choice === 'cloud' || isUsable) onChange(choice)
  }

  function onLocalClick() {
    if (state.kind === 'downloading') onDownloadingClick?.()
    if (state.kind === 'setup-needed') onSetupClick?.()
  }

  return (
    <RadioGroup
      aria-label={t('routingLabel')}
      value={value}
      onValueChange={choose}
      className={cn('grid grid-cols-2', variant === 'cards' ? 'gap-3' : 'gap-2 *:py-2')}
    >
      <Option
        value="cloud"
        icon={Cloud}
        name={t('routingCloud')}
        onClick={canCloudTranscribe ? undefined : onSetupClick}
      >
        {cloudNote ??
          (canCloudTranscribe ? (
            t('routingCloudNote')
          ) : (
            <span className="font-label text-acctx">{engine.t('startEngineSetUp')}</span>
          ))}
      </Option>
      <Option
        value="offline"
        icon={Laptop}
        name={t('routingLocal')}
        data-state-kind={state.kind}
        data-lock-reason={lockReason}
        disabled={lockReason !== undefined}
        onClick={onLocalClick}
      >
        <LocalNote state={state} note={localNote ?? t('v2StartUploadLocal')} />
      </Option>
    </RadioGroup>
  )
}

/** The look and the note of the choice in the panels for files and links. */
export function useEngineCardsVariant(): { variant: 'cards'; localNote: string } {
  const { t } = useT(localModeViewWords)
  const count = useLocalMinutesPerHour()
  return {
    variant: 'cards',
    localNote: count === null ? t('v2StartUploadLocal') : t('v2StartUploadLocalPace', { count }),
  }
}

function Option({
  icon: Icon,
  name,
  children,
  ...props
}: ComponentProps<typeof RadioCard> & { icon: LucideIcon; name: string }) {
  return (
    <RadioCard data-routing-option={props.value} {...props}>
      <span className="flex items-center gap-2 font-label">
        <Icon className="text-tx2" />
        {name}
      </span>
      <span className="mt-0.5 flex flex-col items-start gap-1 text-pretty text-small text-tx2">{children}</span>
    </RadioCard>
  )
}

function LocalNote({ state, note }: { state: OfflineVisualState; note: string }) {
  const { t } = useT(localModeViewWords)
  switch (state.kind) {
    case 'downloading':
      return <DownloadLine percent={state.percent} />
    case 'setup-needed':
      return <span className="font-label text-acctx">{t('routingSetUp')}</span>
    case 'locked-other':
      return (
        <>
          <Badge variant="secondary">{t('routingUnavailable')}</Badge>
          {t(OFFLINE_LOCK_COPY[state.reason])}
        </>
      )
    default:
      return (
        <>
          {note}
          {state.backgroundDownload && <DownloadLine {...state.backgroundDownload} className="text-tx3" />}
        </>
      )
  }
}

function DownloadLine({ percent, className }: { percent: number | null; className?: string }) {
  const { t } = useT(localModeViewWords)
  return (
    <span className={cn('inline-flex items-center gap-1.5 tabular-nums', className)}>
      {percent === null && <Spinner className="size-3.5" />}
      {percent === null ? t('routingDownloading') : t('routingDownloadingPercent', { percent: Math.round(percent) })}
    </span>
  )
}
