import { Button } from '@renderer/components/ui/Button'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { commonWords, useT } from '@renderer/lib/i18n'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { queryClient } from '@renderer/lib/query-client'
import { type AutoEngineStatus, summariseAutoEngineParts } from '@shared/models/auto-engine'
import { joinSentences } from '@shared/text/sentences'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { SettingsCard } from '../SettingsCard'
import { notifyNotSaved } from '../save-setting'
import { modelWords } from './words'

const QUERY_KEY = ['auto-engine']
const CHOICES = ['whisper', 'auto'] as const

/** Draws nothing where the automatic engine can't be had. */
export function TranscriptionEngineCard() {
  const { t } = useT(modelWords)
  const status = useAutoEngineStatus()
  const [choose, isSaving] = useBusyAction(async (choice: AutoEngineStatus['choice']) => {
    if (choice === status?.choice) return
    try {
      showStatus(await desktop.offline.autoEngine.set(choice))
    } catch (error) {
      console.warn('[TranscriptionEngineCard] choice not saved:', error)
      return notifyNotSaved()
    }
    if (choice === 'auto') await prepare()
  })
  if (!status?.available) return null

  const title = t('localAutoEngineTitle')
  return (
    <SettingsCard
      title={title}
      note={t('localAutoEngineNote')}
      control={
        <SegmentedControl aria-label={title} aria-busy={isSaving} value={status.choice} onValueChange={choose}>
          {CHOICES.map((choice) => (
            <Segment key={choice} value={choice}>
              {t('localAutoEngineName', { choice })}
            </Segment>
          ))}
        </SegmentedControl>
      }
    >
      {status.choice === 'auto' && <Parts parts={status.parts} />}
    </SettingsCard>
  )
}

function Parts({ parts }: Pick<AutoEngineStatus, 'parts'>) {
  const { t } = useT(modelWords)
  const common = useT(commonWords)
  const { state, percent, sizeBytes } = summariseAutoEngineParts(parts)
  const isStopped = state === 'failed' || state === 'missing'
  return (
    <div data-auto-engine={state} className="flex flex-wrap items-center gap-x-6 gap-y-3">
      <p role="status" className="min-w-0 flex-1 basis-56 text-pretty text-tx2 tabular-nums">
        {joinSentences(
          t('localAutoEngineState', { state, percent }),
          isStopped && t('localAutoEngineSize', { size: formatModelSize(sizeBytes) }),
        )}
      </p>
      {isStopped && <Button onClick={prepare}>{state === 'failed' ? common.t('tryAgain') : t('localDownload')}</Button>}
      {state === 'working' && (
        <ProgressBar tone="accent" label={t('localAutoEngineTitle')} value={percent} className="w-full" />
      )}
    </div>
  )
}

function useAutoEngineStatus(): AutoEngineStatus | undefined {
  const queryFn = () => desktop.offline.autoEngine.status()
  return useQuery({
    queryKey: QUERY_KEY,
    queryFn,
    retry: false,
    refetchInterval: ({ state: { data } }) =>
      data && summariseAutoEngineParts(data.parts).state === 'working' ? SECOND : false,
  }).data
}

async function prepare(): Promise<void> {
  const status = await desktop.offline.autoEngine.prepare().catch(() => null)
  if (status) showStatus(status)
}

function showStatus(status: AutoEngineStatus): void {
  queryClient.setQueryData(QUERY_KEY, status)
}
