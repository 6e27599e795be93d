import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { useShownJob } from '@renderer/lib/local-mode/shown-jobs'
import { openRecording } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { localIdOf } from '@shared/recordings/ids'
import { Check, CircleAlert, X } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { useNavigate } from 'react-router'
import { ImportProgress, JobProgress } from './ImportProgress'
import { cancelJob, type Import, isUnderWay } from './imports'
import { importWords } from './words'

interface Action {
  label: string
  run(): unknown
}

interface ImportRowProps {
  row: Import
  icon: ReactNode
  /** Stands in for the row's own status line. */
  children?: ReactNode
  /** Stands in for the row's own action. */
  action?: Action
  onRetry?(): void
  onRemove(): void
}

/** A file or link: how far it is, and the one thing to do with it now. */
export function ImportRow({ row, icon, children, action, onRetry, onRemove }: ImportRowProps) {
  const { t } = useT(importWords)
  const nameId = useId()
  const ownAction = useRowAction(row, onRetry)
  const shownAction = action ?? ownAction
  const navigate = useNavigate()
  const { status, name, error, clientStagingId, cloudMediaId } = row
  useShownJob(cloudMediaId ?? null)
  const isDone = status === 'completed'
  return (
    <li data-status={status} className="flex min-h-14.5 items-center gap-3 py-2">
      <span
        className={cn(
          'grid size-9 shrink-0 place-items-center rounded-control @max-lg/page:hidden',
          isDone ? 'bg-ct-emerald text-ok' : error ? 'bg-badbg text-bad' : 'bg-fill text-tx2',
        )}
      >
        {isDone ? <Check /> : error ? <CircleAlert /> : icon}
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <bdi id={nameId} title={name} className="truncate font-label">
            {name}
          </bdi>
          {error && <Badge variant="destructive">{t('importFailed')}</Badge>}
        </p>
        <div className="wrap-anywhere text-pretty text-small text-tx2">{children || <StatusLine row={row} />}</div>
      </div>
      {status === 'queued' && clientStagingId && (
        <Button size="sm" aria-describedby={nameId} onClick={() => openRecording(navigate, localIdOf(clientStagingId))}>
          {t('importReadNow')}
        </Button>
      )}
      {/* One button for every state, so that it keeps the focus while the work goes on. */}
      {shownAction && (
        <Button size="sm" aria-describedby={nameId} onClick={shownAction.run}>
          {shownAction.label}
        </Button>
      )}
      {!isUnderWay(status) && (
        <IconButton size="sm" label={t('importRemove')} aria-describedby={nameId} onClick={onRemove}>
          <X />
        </IconButton>
      )}
    </li>
  )
}

function StatusLine({ row: { status, offlineJobId, error, errorDetail } }: { row: Import }) {
  const { t } = useT(importWords)
  if (status === 'completed') return <p>{t(offlineJobId ? 'importDone' : 'importSent')}</p>
  if (status === 'cancelled') return <p>{t('importCancelled')}</p>
  if (status === 'error') return <Failure sentence={error} detail={errorDetail} />
  return offlineJobId ? <JobProgress jobId={offlineJobId} /> : <ImportProgress label={t('importStarting')} />
}

function Failure({ sentence, detail }: { sentence?: string; detail?: string }) {
  return (
    <>
      <p role="alert">{sentence}</p>
      {detail && (
        <p dir="auto" title={detail} className="truncate text-note text-tx3">
          {detail}
        </p>
      )}
    </>
  )
}

function useRowAction({ status, offlineJobId, clientStagingId }: Import, onRetry?: () => void): Action | undefined {
  const { t } = useT(importWords)
  const navigate = useNavigate()
  switch (status) {
    case 'pending':
      return undefined
    case 'starting':
    case 'queued':
      return { label: t('importCancel'), run: () => offlineJobId && cancelJob(offlineJobId) }
    case 'completed':
      return clientStagingId
        ? { label: t('importOpen'), run: () => openRecording(navigate, localIdOf(clientStagingId)) }
        : { label: t('importViewAll'), run: () => navigate(PLACES.all.href) }
    default:
      return onRetry && { label: t('importRetry'), run: onRetry }
  }
}
