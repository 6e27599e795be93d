import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { COVERAGE_MAP_MODES, useCoverageMapMode } from '@renderer/meeting/ai/coverage/mode'
import { MIN_COVERAGE_TURNS } from '@renderer/meeting/ai/coverage/service'
import { topicKey } from '@renderer/meeting/ai/coverage/topics'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { CoverageTopic } from '@shared/live-ai/coverage-map'
import { SECOND } from '@shared/time/durations'
import { Check, Plus, RefreshCw, SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { HelperProblemText } from '../HelperProblemText'
import { assistWords } from '../words'
import type { CoverageMap } from './use-coverage-map'

/** What has been discussed, and which of it has a heading in the notes. `actions` stand before its menu. */
export function CoverageMapRail({ coverage, actions }: { coverage: CoverageMap; actions?: ReactNode }) {
  const { t } = useT(assistWords)
  const hasEnoughTurns = useMeetingStore((meeting) => meeting.transcriptTurns.length >= MIN_COVERAGE_TURNS)
  const secondsToWait = useSecondsUntil(coverage.skippedUntil)
  const activeKeys = coverage.activeTopics.map(topicKey)
  const canScan = hasEnoughTurns && secondsToWait === 0 && coverage.status !== 'scanning'

  return (
    <section aria-label={t('meetingCoverageTitle')}>
      <div className="flex items-center gap-2">
        <h2 className="font-label text-small text-tx2">{t('meetingCoverageTitle')}</h2>
        <p className="min-w-0 flex-1 text-note text-tx3 tabular-nums">
          <StatusText coverage={coverage} secondsToWait={secondsToWait} />
        </p>
        {actions}
        <CoverageModeMenu canScan={canScan} onScanNow={coverage.onScanNow} />
      </div>
      {coverage.topics.length > 0 && (
        <ul className="-mx-1 flex max-h-18 flex-wrap gap-1.5 overflow-y-auto p-1">
          {coverage.topics.map((topic) => (
            <li key={topic.label} className="flex max-w-full">
              <TopicChip
                topic={topic}
                isActive={activeKeys.includes(topicKey(topic.label))}
                onClick={() => coverage.onTopicClick(topic)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}

function StatusText({ coverage, secondsToWait }: { coverage: CoverageMap; secondsToWait: number }) {
  const { t } = useT(assistWords)
  const [mode] = useCoverageMapMode()
  if (coverage.status === 'scanning') return t('meetingCoverageScanning')
  if (secondsToWait > 0) return t('meetingCoverageNextIn', { seconds: secondsToWait })
  if (coverage.problem) return <HelperProblemText problem={coverage.problem} />
  if (mode === 'off') return t('meetingCoverageOff')
  return coverage.topics.length === 0 && t('meetingCoverageWaiting')
}

function TopicChip({ topic, isActive, onClick }: { topic: CoverageTopic; isActive: boolean; onClick(): void }) {
  const { t } = useT(assistWords)
  const Icon = topic.covered ? Check : Plus
  const action = t(topic.covered ? 'meetingCoverageGoTo' : 'meetingCoverageAdd', { label: topic.label })
  return (
    <Button
      size="sm"
      variant={topic.covered ? 'soft' : 'ai'}
      aria-label={action}
      aria-description={isActive ? t('meetingCoverageActive') : undefined}
      title={isActive ? `${action}\n${t('meetingCoverageActive')}` : action}
      className={cn(
        'min-w-0 max-w-60 shrink ps-2',
        !topic.covered && 'border border-ailine border-dashed bg-transparent hover:inset-ring-0 hover:bg-aibg',
      )}
      onClick={onClick}
    >
      <Icon className={cn('size-3.5', topic.covered && 'text-ok')} />
      <bdi className="truncate">{topic.label}</bdi>
      {isActive && <span className="size-1.5 shrink-0 rounded-round bg-acctx" />}
    </Button>
  )
}

const MODE_LABELS = {
  often: 'meetingCoverageOften',
  standard: 'meetingCoverageStandard',
  rarely: 'meetingCoverageRarely',
  off: 'meetingCoverageOff',
} as const

const MODE_DESCRIPTIONS = {
  often: 'meetingCoverageOftenDetail',
  standard: 'meetingCoverageStandardDetail',
  rarely: 'meetingCoverageRarelyDetail',
  off: 'meetingCoverageOffDetail',
} as const

function CoverageModeMenu({ canScan, onScanNow }: { canScan: boolean; onScanNow(): void }) {
  const { t } = useT(assistWords)
  const [mode, setMode] = useCoverageMapMode()
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton size="sm" label={t('meetingCoverageMenu')}>
          <SlidersHorizontal className="size-3.5" />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem disabled={!canScan} onSelect={onScanNow}>
          <RefreshCw />
          {t('meetingCoverageScanNow')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuRadioGroup value={mode}>
          {COVERAGE_MAP_MODES.map((each) => (
            <DropdownMenuRadioItem key={each} value={each} onSelect={() => setMode(each)}>
              <span>
                {t(MODE_LABELS[each])}
                <span className="block text-note text-tx3">{t(MODE_DESCRIPTIONS[each])}</span>
              </span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** Whole seconds, rounded up. `time` counts from the epoch; without one it is 0. */
function useSecondsUntil(time?: number | null): number {
  const [seconds, setSeconds] = useState(() => secondsUntil(time))
  useEffect(() => {
    const timer = setInterval(update, SECOND)
    function update() {
      const left = secondsUntil(time)
      setSeconds(left)
      if (left === 0) clearInterval(timer)
    }
    update()
    return () => clearInterval(timer)
  }, [time])
  return seconds
}

function secondsUntil(time: number | null | undefined): number {
  return Math.max(0, Math.ceil(((time ?? 0) - Date.now()) / SECOND))
}
