/*
 * Shows how updating stands and offers the one action that fits. Status, version and progress come
 * from the update store, and a click goes back to it; only the memory of a finished check is kept
 * here.
 */
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useT } from '@renderer/lib/i18n'
import { useUpdateStore } from '@renderer/lib/updates/store'
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { settingsWords } from '../words'

export function UpdateLine() {
  const { t } = useT(settingsWords)
  const { status, supported, newVersion, downloadPercent, errorMessage, checkForUpdates, installUpdate } =
    useUpdateStore()
  // When idle, the store does not distinguish "up to date" from "never checked".
  const [hasChecked, setChecked] = useState(false)
  // The flag is set after the await, so the idle text does not change while the check is still
  // running.
  const [check, isChecking] = useBusyAction(async () => {
    await checkForUpdates()
    setChecked(true)
  })

  // Comes after the hooks, because React needs them to run on every render.
  if (!supported) return <p className="text-tx2">{t('updateUnsupported')}</p>

  // Picks the text by status, so each status needs an entry. The percentage is rounded for reading
  // only: 41.6 shows as 42.
  const news = {
    idle: hasChecked ? t('updateNone') : t('updateAutomatic'),
    checking: t('updateChecking'),
    available: t('updateAvailable', { version: newVersion }),
    downloading: t('updateDownloading', { percent: Math.round(downloadPercent) }),
    ready: t('updateReady', { version: newVersion }),
    error: t('updateFailed'),
  }[status]

  // `news` also labels the progress bar, so both say the same.
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
      <div role="status" className="wrap-anywhere min-w-0 flex-1 basis-48">
        <p className={cn('tabular-nums', status === 'error' ? 'text-bad' : 'text-tx2')}>{news}</p>
        {status === 'error' && (
          <p dir="auto" className="line-clamp-3 text-small text-tx2">
            {errorMessage}
          </p>
        )}
      </div>
      {status === 'ready' ? (
        <Button variant="main" onClick={() => installUpdate()}>
          {t('restartToUpdate')}
        </Button>
      ) : (
        <Button
          loading={isChecking || status === 'checking'}
          disabled={status === 'downloading'}
          onClick={() => check()}
        >
          <RefreshCw />
          {t('checkForUpdates')}
        </Button>
      )}
      {status === 'downloading' && (
        <ProgressBar tone="accent" value={downloadPercent} label={news} className="h-1.5 basis-full" />
      )}
    </div>
  )
}
