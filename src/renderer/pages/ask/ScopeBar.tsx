import { CollectionDot } from '@renderer/components/page/CollectionChip'
import { Button } from '@renderer/components/ui/Button'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { type AskEngine, type AskScope, localItemsLeftOut } from '@renderer/lib/ai/ask-model'
import { modelWords } from '@renderer/lib/ai/words'
import { useLocalMemberships } from '@renderer/lib/collections/queries'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import type { AskModelProfile } from '@shared/cloud/meeting-chat'
import { Globe, Laptop, ListChecks } from 'lucide-react'
import type { ReactNode } from 'react'
import { askWords } from './words'

type Word = MessageKey<typeof askWords>

interface ScopeBarProps {
  /** What the question is about: a chip, or the control that changes it. */
  scope: ReactNode
  /** In the cloud, which can't read all of it. */
  about?: AskScope
  tier?: AskModelProfile
  onTierChange?(tier: AskModelProfile): void | Promise<void>
  engine: AskEngine
}

export function ScopeBar({ scope, about, tier, onTierChange, engine }: ScopeBarProps) {
  const { t } = useT(askWords)
  const [changeTier, isChanging] = useBusyAction(async () => onTierChange?.(tier === 'fast' ? 'thorough' : 'fast'))
  const tierName = useT(modelWords).t(tier === 'fast' ? 'aiChatTierFast' : 'aiChatTierThorough')
  return (
    <div className="flex flex-wrap items-center gap-2 text-small text-tx2">
      {t('v2AskAskingAbout')}
      {scope}
      {about && <LeftOut about={about} />}
      <span className="ms-auto flex gap-2">
        {tier && (
          <Button
            size="sm"
            aria-label={t('v2AskTierSwitch', { tier: tierName })}
            loading={isChanging}
            onClick={() => void changeTier()}
          >
            {tierName}
          </Button>
        )}
        <EngineChip engine={engine} />
      </span>
    </div>
  )
}

function LeftOut({ about }: { about: AskScope }) {
  const { t } = useT(askWords)
  const { data: recordings = [] } = useTranscripts()
  const { memberships } = useLocalMemberships()
  const count = localItemsLeftOut(about, recordings, memberships)
  return count > 0 && <span className="text-tx3">{t('v2AskLocalLeftOut', { count })}</span>
}

/** Who answers, and what of it leaves this computer. */
function EngineChip({ engine }: { engine: AskEngine }) {
  const { t } = useT(askWords)
  const isLocal = engine.engine === 'local'
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button size="sm" title={t('v2AskPrivacyTitle')}>
          {isLocal ? <Laptop className="size-3.5" /> : <Globe className="size-3.5" />}
          {t(isLocal ? 'txChatModelLocal' : 'v2AskEngineCloud')}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" className="flex w-80 flex-col gap-1.5">
        <h2 className="font-strong">{t('v2AskPrivacyTitle')}</h2>
        {privacyKeys(engine).map((key) => (
          <p key={key} className="text-small text-tx2">
            {t(key)}
          </p>
        ))}
      </PopoverContent>
    </Popover>
  )
}

/** `isFinal`: nothing is ever sent, whatever the settings. */
export function privacyKeys({ engine, cloudFallback }: AskEngine, isFinal = false): Word[] {
  if (engine === 'cloud') return ['v2AskPrivacyCloud']
  if (isFinal) return ['v2AskPrivacyLocal', 'v2AskPrivacyLocalOnly']
  return ['v2AskPrivacyLocal', cloudFallback ? 'v2AskPrivacyFallbackOn' : 'v2AskPrivacyFallbackOff']
}

const CHIP_CLASSES = 'inline-flex h-7 max-w-80 items-center gap-1.5 rounded-chip bg-fill px-2.5 text-small text-tx'

export function ScopeChip({ scope }: { scope: AskScope }) {
  return (
    <span className={CHIP_CLASSES}>
      <ScopeLabel scope={scope} />
    </span>
  )
}

export function ScopeLabel({ scope }: { scope: AskScope }) {
  const { t } = useT(askWords)
  switch (scope.kind) {
    case 'everything':
      return (
        <>
          <Globe aria-hidden className="size-3.5 shrink-0" />
          {t('v2AskScopeEverything')}
        </>
      )
    case 'collection':
      return (
        <>
          <CollectionDot collection={{ id: scope.collectionId, color: scope.color }} />
          <bdi className="truncate">
            {scope.count === undefined
              ? scope.name
              : t('v2AskScopeCollectionCount', { name: scope.name, count: scope.count })}
          </bdi>
        </>
      )
    case 'pick':
      return (
        <>
          <ListChecks aria-hidden className="size-3.5 shrink-0" />
          {t('v2AskRecordingCount', { count: scope.ids.length })}
        </>
      )
    case 'local':
      return (
        <>
          <Laptop aria-hidden className="size-3.5 shrink-0" />
          <bdi className="truncate">{scope.title}</bdi>
        </>
      )
  }
}
