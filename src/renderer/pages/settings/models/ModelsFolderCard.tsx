import type { ModelsFolderMoveProgress, ModelsFolderMoveStart } from '@bridge/namespaces/offline/models-folder'
import { Button } from '@renderer/components/ui/Button'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { formatBytes } from '@renderer/lib/progress/sizes'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { SettingsCard } from '../SettingsCard'
import { modelWords } from './words'

const { models, modelsFolder } = desktop.offline

const REFUSALS = {
  downloading: 'modelsFolderBusyDownloading',
  working: 'modelsFolderBusyWorking',
  model_in_use: 'modelsFolderBusyModel',
  moving: 'modelsFolderBusyMoving',
  not_enough_space: 'modelsFolderNoSpace',
  not_writable: 'modelsFolderNotWritable',
  same_folder: 'modelsFolderSame',
} as const

/** These two don't pass by waiting. */
const LASTING = ['not_writable', 'same_folder']

// A name that begins with `use` is taken for a hook.
const { useDefault: moveToDefault } = modelsFolder

type Start = () => Promise<ModelsFolderMoveStart | null>

interface Problem {
  text: string
  retry?: Start
}

/** Where the model files lie, and how to move them, as to a larger drive. */
export function ModelsFolderCard() {
  const { t } = useT(modelWords)
  const common = useT(commonWords)
  const { data: folder, refetch } = useQuery({
    queryKey: ['models-folder'],
    queryFn: () => modelsFolder.describe(),
    retry: false,
  })
  const [progress, setProgress] = useState<ModelsFolderMoveProgress | null>(null)
  const [problem, setProblem] = useState<Problem | null>(null)
  const moving = progress ?? folder?.moving

  // Its size counts the models that are ready.
  useSubscription(models.onComplete, () => void refetch())
  useSubscription(modelsFolder.onProgress, setProgress)
  useSubscription(modelsFolder.onDone, ({ outcome, remaining }) => {
    setProgress(null)
    if (outcome === 'failed') {
      setProblem({ text: t('modelsFolderFailed', { count: remaining }), retry: () => modelsFolder.finishMove() })
    }
    void refetch()
  })
  const [start, isBusy] = useBusyAction(async (move: Start) => {
    setProblem(null)
    try {
      const reply = await move()
      if (reply && !reply.ok) {
        const { refusal } = reply
        setProblem({ text: t(REFUSALS[refusal]), retry: LASTING.includes(refusal) ? undefined : move })
      }
    } catch (error) {
      setProblem({ text: explainError(error) })
    }
    await refetch()
  })
  if (!folder) return null

  const { dir, isDefault, available, usedBytes, freeBytes, elsewhere } = folder
  const retry = problem?.retry
  return (
    <SettingsCard
      title={t('modelsFolderTitle')}
      note={t(isDefault ? 'modelsFolderDefault' : 'modelsFolderOwn')}
      control={
        !moving && (
          <div className="flex flex-wrap gap-2">
            {!isDefault && (
              <Button size="sm" variant="ghost" disabled={isBusy} onClick={() => start(moveToDefault)}>
                {t('modelsFolderUseDefault')}
              </Button>
            )}
            <Button size="sm" loading={isBusy} onClick={() => start(() => modelsFolder.chooseAndMove())}>
              {t('modelsFolderChange')}
            </Button>
          </div>
        )
      }
    >
      <div className="flex flex-col gap-2 text-small">
        <p dir="ltr" className="wrap-anywhere select-text text-start text-tx2">
          {dir}
        </p>
        {available ? (
          <p className="text-tx3 tabular-nums">
            {t('modelsFolderUsed', { size: formatBytes(usedBytes) })}
            {freeBytes !== null && ` · ${t('modelsFolderFree', { size: formatBytes(freeBytes) })}`}
          </p>
        ) : (
          <p className="text-warn">{t('modelsFolderUnavailable')}</p>
        )}
        {!moving && elsewhere.reachable > 0 && (
          <p className="flex flex-wrap items-center gap-x-3 text-tx2">
            {t('modelsFolderElsewhere', { count: elsewhere.reachable, size: formatBytes(elsewhere.bytes) })}
            <Button size="sm" disabled={isBusy} onClick={() => start(() => modelsFolder.finishMove())}>
              {t('modelsFolderMoveRest')}
            </Button>
          </p>
        )}
        {moving && (
          <div className="flex flex-wrap items-center gap-3 tabular-nums">
            <ProgressBar
              label={t('modelsFolderMoving')}
              value={moving.totalBytes > 0 ? (100 * moving.movedBytes) / moving.totalBytes : null}
              className="min-w-32 flex-1"
            />
            {t('localGettingOf', { done: formatBytes(moving.movedBytes), total: formatBytes(moving.totalBytes) })}
            <Button size="sm" onClick={() => modelsFolder.cancelMove().catch(logFailure('[ModelsFolder]'))}>
              {common.t('cancel')}
            </Button>
          </div>
        )}
        {problem && (
          <p role="alert" className="flex flex-wrap items-center gap-x-3 text-bad">
            {problem.text}
            {retry && (
              <Button size="sm" loading={isBusy} onClick={() => start(retry)}>
                {common.t('tryAgain')}
              </Button>
            )}
          </p>
        )}
      </div>
    </SettingsCard>
  )
}
