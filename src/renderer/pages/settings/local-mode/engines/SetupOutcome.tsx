import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { type SetupKind, useSetupStore } from './setup-action'
import { engineWords } from './words'

/** How far an action of `kinds` is, or how it ended. Stands beside the buttons that start them. */
export function SetupOutcome({ kinds }: { kinds: SetupKind[] }) {
  const { t } = useT(engineWords)
  const { running, progress, result } = useSetupStore()
  if (running && kinds.includes(running)) {
    return (
      <div role="status" className="flex w-full flex-col gap-2 text-small text-tx2">
        <p className="wrap-anywhere">{progress?.message ?? t('localTabSetupRunning')}</p>
        <div className="flex items-center gap-3">
          <ProgressBar label={t('localTabSetupRunning')} value={progress?.percent ?? null} className="flex-1" />
          <Button
            size="sm"
            variant="ghost"
            onClick={() => desktop.offline.gpu.cancelAction().catch(logFailure('[OfflineTab] set-up not cancelled:'))}
          >
            {t('localTabSetupStop')}
          </Button>
        </div>
      </div>
    )
  }
  if (!result || !kinds.includes(result.actionKind)) return null
  const { ok, code, message, detail } = result
  const details = formatSetupDetail(detail)
  return (
    <div role="status" data-setup-result={code} className="w-full text-small">
      <p className={cn('wrap-anywhere text-pretty', ok ? 'text-ok' : 'text-warn')}>
        {t('localTabOutcome', { code }) || message || t('localTabNoMessage')}
      </p>
      {details && (
        <Disclosure title={t('localTabDetails')}>
          <pre className="wrap-anywhere select-text whitespace-pre-wrap text-tx3">{details}</pre>
        </Disclosure>
      )}
    </div>
  )
}

/** A line for each entry that says something. */
export function formatSetupDetail(detail: unknown): string {
  if (typeof detail !== 'object' || detail === null) return String(detail ?? '').trim()
  return Object.entries(detail)
    .filter(([, value]) => value !== null && value !== undefined && !(Array.isArray(value) && value.length === 0))
    .map(([key, value]) => `${key}: ${Array.isArray(value) ? value.map(toText).join(', ') : toText(value)}`)
    .join('\n')
}

function toText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
