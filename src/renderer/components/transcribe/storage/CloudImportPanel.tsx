import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { launchValues } from '@renderer/lib/desktop'
import { explainError, logFriendlyError } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { formatBytes } from '@renderer/lib/progress/sizes'
import {
  disconnectStorage,
  startStorageConnect,
  useStorageFiles,
  useStorageStatus,
} from '@renderer/lib/storage-providers/requests'
import { isLikelyVideoFile } from '@renderer/lib/upload/original-video'
import { STORAGE_PROVIDERS, type StorageFile, type StorageProviderId } from '@shared/cloud/storage-providers'
import { ChevronRight, FileAudio, FileVideo, Folder } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { ImportProgress } from '../ImportProgress'
import { ImportRow } from '../ImportRow'
import { PlatformIcon } from '../link/PlatformIcon'
import { EngineSection } from '../options/EngineSection'
import { useLocalTranscriptionRouting, useStartOnceKnown } from '../options/use-local-transcription-routing'
import { importWords } from '../words'
import {
  cancelImport,
  followStorageJobs,
  isMediaFile,
  newImport,
  removeImport,
  retryStorageJob,
  type StorageImport,
  transcribeHere,
  transcribeInCloud,
  useStorageImports,
} from './storage-imports'

type Provider = (typeof STORAGE_PROVIDERS)[number]

/** Google shows its files to web pages alone, so those of Google Drive are picked in the web application. */
const PICKED_ON_THE_WEB: StorageProviderId = 'google_drive'

export function CloudImportPanel() {
  const routing = useLocalTranscriptionRouting('cloud')
  /** Null once one was closed again. */
  const [activeProvider, setActiveProvider] = useState<Provider | null>()
  const imports = useStorageImports()
  useEffect(() => void followStorageJobs(), [])
  const { isReachable } = useNetworkState()

  const start = useStartOnceKnown(routing, (rows: StorageImport[]) => {
    const jobs = rows.filter(({ canRetryJob }) => canRetryJob)
    for (const row of jobs) void retryStorageJob(row)
    const ready = rows.filter(({ canRetryJob }) => !canRetryJob)
    // What the person keeps on this computer stays there, also when it is tried again.
    const toCloud = ready.filter(({ isKeptHere }) => routing.engine === 'cloud' && !isKeptHere)
    transcribeInCloud(toCloud, routing.cloudRequest)
    const here = ready.filter((row) => !toCloud.includes(row))
    if (here.length > 0) routing.startWhenReady((options) => transcribeHere(here, options))
  })

  return (
    <>
      <div className="flex flex-col gap-4">
        {activeProvider ? (
          <Browser
            provider={activeProvider}
            onTranscribe={(files) => start(files.map((file) => newImport(activeProvider.id, file)))}
            onClose={() => setActiveProvider(null)}
          />
        ) : (
          <ProviderList takesFocus={activeProvider === null} onOpen={setActiveProvider} />
        )}
        {imports.length > 0 && (
          <Card className="py-2">
            <ul>
              {imports.map((row) => (
                <StorageImportRow
                  key={row.id}
                  row={row}
                  isReachable={isReachable}
                  onRetry={() => (row.canRetryJob ? void retryStorageJob(row) : start([row]))}
                />
              ))}
            </ul>
          </Card>
        )}
      </div>
      <EngineSection routing={routing} />
    </>
  )
}

interface ProviderListProps {
  /** It takes the place of a storage that was open. */
  takesFocus: boolean
  onOpen(provider: Provider): void
}

function ProviderList({ takesFocus, onOpen }: ProviderListProps) {
  const { t } = useT(importWords)
  const common = useT(commonWords)
  const { data: status, error, refetch } = useStorageStatus()
  if (!status && error) {
    return (
      <NotificationBanner
        intent="error"
        title={t('cloudImportUnavailable')}
        body={explainError(error, 'cloud')}
        action={{ label: common.t('tryAgain'), onClick: () => void refetch() }}
      />
    )
  }
  return (
    <Card className="py-2">
      <ul aria-label={t('cloudImportProviders')}>
        {STORAGE_PROVIDERS.map((provider) => (
          <ProviderRow
            key={provider.id}
            provider={provider}
            takesFocus={takesFocus}
            isConnected={status?.find(({ id }) => id === provider.id)?.connected}
            onOpen={() => onOpen(provider)}
          />
        ))}
      </ul>
    </Card>
  )
}

interface ProviderRowProps extends Pick<ProviderListProps, 'takesFocus'> {
  provider: Provider
  /** Undefined until it is known. */
  isConnected?: boolean
  onOpen(): void
}

function ProviderRow({ provider: { id, name }, takesFocus, isConnected, onOpen }: ProviderRowProps) {
  const { t } = useT(importWords)
  const nameId = useId()
  const [isWaiting, setWaiting] = useState(false)
  const isOnWeb = id === PICKED_ON_THE_WEB

  const [connect, isConnecting] = useBusyAction(async () => {
    try {
      await startStorageConnect(id)
      setWaiting(true)
    } catch (error) {
      console.warn('[Cloud import] no connection:', error)
      notify('error', t('cloudImportNotStarted', { provider: name }), { body: explainError(error, 'cloud') })
    }
  })

  function open() {
    if (isOnWeb) window.open(`${launchValues.cloud.webUrl}/files`, '_blank', 'noopener,noreferrer')
    else if (isConnected) onOpen()
    else void connect()
  }

  function describeState(): string {
    if (isOnWeb) return t('cloudImportInBrowser')
    if (isConnected) return t('cloudImportConnected')
    return t(isWaiting ? 'cloudImportGoOn' : 'cloudImportNotConnected')
  }

  return (
    <li className="flex min-h-14.5 items-center gap-3 py-2">
      <PlatformIcon platform={name} className="size-5" />
      <div className="min-w-0 flex-1">
        <p id={nameId} className="font-label">
          {name}
        </p>
        <p className="text-small text-tx2">{(isOnWeb || isConnected !== undefined) && describeState()}</p>
      </div>
      <Button
        // The first row can be used at once, while the others still wait for their state.
        ref={takesFocus && isOnWeb ? takeLostFocus : undefined}
        data-panel-start={isOnWeb ? '' : undefined}
        size="sm"
        aria-describedby={nameId}
        loading={isConnecting}
        disabled={!isOnWeb && isConnected === undefined}
        onClick={open}
      >
        {t(isOnWeb || isConnected ? 'cloudImportOpen' : 'cloudImportConnect')}
      </Button>
    </li>
  )
}

interface BrowserProps {
  provider: Provider
  onTranscribe(files: StorageFile[]): void
  onClose(): void
}

/** The folders and recordings of one storage. */
function Browser({ provider, onTranscribe, onClose }: BrowserProps) {
  const { t } = useT(importWords)
  const common = useT(commonWords)
  const root = { id: null, name: t('cloudImportRoot') }
  const [breadcrumbs, setBreadcrumbs] = useState<{ id: string | null; name: string }[]>([root])
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set())
  const path = useRef<HTMLElement>(null)
  const folder = breadcrumbs.at(-1) ?? root
  const { data: files, error, refetch } = useStorageFiles(provider.id, folder.id)
  const media = files?.filter(isMediaFile) ?? []
  const folders = files?.filter(({ isFolder }) => isFolder) ?? []
  const selected = media.filter(({ id }) => selectedIds.has(id))
  useEffect(() => takeLostFocus(path.current), [])

  function openFolder(next: typeof breadcrumbs) {
    setBreadcrumbs(next)
    setSelectedIds(new Set())
    path.current?.focus()
  }

  function toggle(id: string) {
    const next = new Set(selectedIds)
    if (!next.delete(id)) next.add(id)
    setSelectedIds(next)
  }

  const [handleDisconnect, isDisconnecting] = useBusyAction(async () => {
    const names = { provider: provider.name }
    try {
      await disconnectStorage(provider.id)
      onClose()
      notify('success', t('cloudImportDisconnected', names))
    } catch (error) {
      logFriendlyError(error, 'cloud', 'CloudImportPanel.handleDisconnect')
      notify('error', t('cloudImportDisconnectFailed', names), { body: explainError(error, 'cloud') })
    }
  })

  return (
    <Card className="flex flex-col gap-2 py-4">
      <div className="flex flex-wrap items-center gap-2">
        <PlatformIcon platform={provider.name} className="size-5" />
        <h2 className="flex-1 font-strong">{provider.name}</h2>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('cloudImportClose')}
        </Button>
        <Button variant="ghost" size="sm" loading={isDisconnecting} onClick={handleDisconnect}>
          {t('cloudImportDisconnect')}
        </Button>
      </div>
      <nav
        ref={path}
        tabIndex={-1}
        aria-label={t('cloudImportPath')}
        className="flex flex-wrap items-center text-small text-tx2 outline-none"
      >
        {breadcrumbs.map(({ id, name }, index) => (
          <span key={id} className="flex min-w-0 items-center">
            {index > 0 && <ChevronRight aria-hidden className="size-3.5 text-tx3 rtl:-scale-x-100" />}
            <Button
              variant="ghost"
              size="sm"
              aria-current={id === folder.id ? 'page' : undefined}
              onClick={() => openFolder(breadcrumbs.slice(0, index + 1))}
            >
              <bdi>{name}</bdi>
            </Button>
          </span>
        ))}
      </nav>
      {error ? (
        <NotificationBanner
          intent="error"
          title={t('cloudImportUnavailable')}
          body={explainError(error, 'cloud')}
          action={{ label: common.t('tryAgain'), onClick: () => void refetch() }}
        />
      ) : !files ? (
        <Skeleton className="h-28" />
      ) : folders.length + media.length === 0 ? (
        <EmptyState title={t('cloudImportEmpty')} description={t('cloudImportEmptyBody')} />
      ) : (
        <ul className="max-h-96 overflow-y-auto">
          {folders.map(({ id, name }) => (
            <li key={id}>
              <button
                type="button"
                onClick={() => openFolder([...breadcrumbs, { id, name }])}
                className="flex min-h-10 w-full items-center gap-3 rounded-control px-2 text-start hover:bg-hover"
              >
                <Folder aria-hidden className="text-tx3" />
                <bdi className="min-w-0 flex-1 truncate">{name}</bdi>
                <ChevronRight aria-hidden className="size-4 text-tx3 rtl:-scale-x-100" />
              </button>
            </li>
          ))}
          {media.map((file) => (
            <MediaRow
              key={file.id}
              file={file}
              isSelected={selectedIds.has(file.id)}
              onToggle={() => toggle(file.id)}
            />
          ))}
        </ul>
      )}
      {selected.length > 0 && (
        <Button
          variant="main"
          className="self-end"
          onClick={() => {
            onTranscribe(selected)
            setSelectedIds(new Set())
            path.current?.focus()
          }}
        >
          {t('uploadStart', { count: selected.length })}
        </Button>
      )}
    </Card>
  )
}

function MediaRow({ file, isSelected, onToggle }: { file: StorageFile; isSelected: boolean; onToggle(): void }) {
  const id = useId()
  const { name, mimeType = '', size } = file
  const Icon = isLikelyVideoFile({ name, type: mimeType }) ? FileVideo : FileAudio
  return (
    <li>
      <label htmlFor={id} className="flex min-h-10 items-center gap-3 rounded-control px-2 hover:bg-hover">
        <Checkbox id={id} checked={isSelected} onCheckedChange={onToggle} />
        <Icon aria-hidden className="shrink-0 text-tx3" />
        <bdi className="min-w-0 flex-1 truncate">{name}</bdi>
        {size !== undefined && <span className="text-small text-tx2 tabular-nums">{formatBytes(size)}</span>}
      </label>
    </li>
  )
}

interface StorageImportRowProps {
  row: StorageImport
  /** The cloud. */
  isReachable: boolean
  onRetry(): void
}

function StorageImportRow({ row, isReachable, onRetry }: StorageImportRowProps) {
  const { t } = useT(importWords)
  const { name, source, status, progress, canRetryJob } = row
  const provider = STORAGE_PROVIDERS.find(({ id }) => id === source?.provider)?.name ?? ''
  const isSending = status === 'sending'
  const step = progress === undefined ? t('cloudImportSending') : t('cloudImportDownloading', { provider })
  const label = isReachable || progress ? step : t('importCloudOffline')
  return (
    <ImportRow
      row={row}
      icon={isLikelyVideoFile({ name, type: source?.file.mimeType ?? '' }) ? <FileVideo /> : <FileAudio />}
      action={isSending ? { label: t('importCancel'), run: () => cancelImport(row) } : undefined}
      onRetry={source || canRetryJob ? onRetry : undefined}
      onRemove={() => removeImport(row)}
    >
      {isSending && (
        <ImportProgress label={joinLine(label, Boolean(progress) && `${progress}%`)} percent={progress || undefined} />
      )}
    </ImportRow>
  )
}
