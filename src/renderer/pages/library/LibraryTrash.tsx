import { LOCAL_TRASH_RETENTION_DAYS, type TrashedLocalRow } from '@bridge/namespaces/offline/queue'
import { SkeletonRows } from '@renderer/components/library/DayHeading'
import { CHIP_CLASSES } from '@renderer/components/page/CollectionChip'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { CHAT_SESSIONS_KEY } from '@renderer/lib/ai/chats/sessions'
import { formatDate, parseDate, startOfDay } from '@renderer/lib/dates'
import { answerOf, desktop } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { undoToastOf } from '@renderer/lib/library/delete'
import { localSourceTypeForSurface } from '@renderer/lib/library/entries'
import { recordingStart } from '@renderer/lib/library/recording-start'
import { RECORDING_LISTS, refreshAfterRestore, refreshEverywhere } from '@renderer/lib/library/refresh-everywhere'
import { listTrashedSessions, restoreSession } from '@renderer/lib/library/session-requests'
import { formatClock } from '@renderer/lib/library-list/days'
import { focusPage } from '@renderer/lib/navigation/page-focus'
import { PLACES } from '@renderer/lib/navigation/places'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import { shownName } from '@renderer/lib/reader/display-name'
import { listScreenSessions } from '@renderer/lib/screen/session/stored-sessions'
import { meetingVideoLinkOfScreen } from '@renderer/meeting/screen/links'
import type { WorkSession } from '@shared/cloud/sessions'
import type { StagingId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import { isSameRecording, localIdOf } from '@shared/recordings/ids'
import { sourceGroupOf } from '@shared/recordings/source'
import { joinSentences } from '@shared/text/sentences'
import type { Seconds } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { useVirtualizer } from '@tanstack/react-virtual'
import { ArrowLeft, Laptop, Trash2 } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { Link } from 'react-router'
import { restoreLocalFromTrash } from './bulk'
import { useRestoreAll } from './use-bulk-actions'
import { libraryPageWords } from './words'

const ROW_HEIGHT = 58

/** The film of the screen that it was made of lies elsewhere, and stays. */
type TrashedHere = TrashedLocalRow & { keepsFilm: boolean }

interface TrashRow {
  key: string
  name: string
  recordedAt: Date | null
  duration: Seconds | null
  trashedAt: Date | null
  /** After that it is deleted for good. */
  keptUntil: Date | null
  /** One of the two: where the recording lies. */
  local?: TrashedHere
  session?: WorkSession
}

/** What was moved to the Trash, here and in the account, in one list. */
export function LibraryTrash() {
  const { t, locale } = useT(libraryPageWords)
  const common = useT(commonWords)
  const local = useQuery({ queryKey: queryKeys.localTrash, queryFn: listLocalTrash })
  const cloud = useQuery({ queryKey: queryKeys.trashedSessions, queryFn: listTrashedSessions })
  const rows = useMemo(() => {
    const untitled = t('libraryUntitled')
    return [
      ...(local.data ?? []).map(localRow(untitled)),
      ...(cloud.data?.sessions ?? []).map(cloudRow(untitled)),
    ].sort((a, b) => (b.trashedAt?.getTime() ?? 0) - (a.trashedAt?.getTime() ?? 0))
  }, [local.data, cloud.data, t])
  const { restoringKey, restore, deleteForever } = useTrashActions()
  const [restoreAll, isRestoringAll] = useRestoreAll()
  const [isAskingForAll, setAskingForAll] = useState(false)
  const [toDelete, setToDelete] = useState<TrashRow | null>(null)

  const failed = [local, cloud].find(({ error }) => error)
  const tryAgain = () => void Promise.all([local.refetch(), cloud.refetch()])

  function content() {
    if (rows.length > 0) {
      return <TrashRows rows={rows} restoringKey={restoringKey} onRestore={restore} onDelete={setToDelete} />
    }
    if (failed) return null
    if (local.isPending || cloud.isPending) return <SkeletonRows />
    return (
      <EmptyState
        title={t('v2LibraryTrashEmpty')}
        description={t('v2LibraryTrashEmptyBody')}
        className="my-auto pb-[12%]"
      />
    )
  }

  return (
    <PageTemplate
      fillsHeight
      title={t('v2LibraryTrash')}
      subtitle={rows.length > 0 ? t('v2LibraryRecordingCount', { count: rows.length }) : undefined}
      actions={
        <>
          <Button asChild variant="ghost">
            <Link to={PLACES.all.href}>
              <ArrowLeft className="rtl:-scale-x-100" />
              {t(PLACES.all.label)}
            </Link>
          </Button>
          {rows.length > 1 && (
            <Button loading={isRestoringAll} onClick={() => setAskingForAll(true)}>
              {t('v2LibraryRestoreAll')}
            </Button>
          )}
        </>
      }
    >
      {failed && (
        <div role="alert" className="flex items-center gap-3 pb-2 text-small text-tx2">
          {joinSentences(
            t(failed === local ? 'v2LibraryTrashLocalFailed' : 'v2LibraryTrashCloudFailed'),
            explainError(failed.error),
          )}
          <Button size="sm" onClick={tryAgain}>
            {common.t('tryAgain')}
          </Button>
        </div>
      )}
      {content()}
      <ConfirmDialog
        open={isAskingForAll}
        onOpenChange={setAskingForAll}
        title={t('v2LibraryRestoreAllTitle', { count: rows.length })}
        description={t('v2LibraryRestoreAllBody')}
        confirmText={t('v2LibraryRestoreAll')}
        onConfirm={() => {
          void restoreAll({
            sessionIds: rows.flatMap(({ session }) => session?.id ?? []),
            stagingIds: rows.flatMap(({ local }) => local?.clientStagingId ?? []),
          })
        }}
        onCloseAutoFocus={(event) => {
          if (!isRestoringAll) return
          // The button is busy, and gone with the last row.
          event.preventDefault()
          focusPage()
        }}
      />
      <ConfirmDialog
        open={toDelete !== null}
        onOpenChange={() => setToDelete(null)}
        variant="destructive"
        title={t('v2LibraryDeleteForeverTitle')}
        description={t('v2LibraryDeleteForeverBody', {
          name: [toDelete?.name, formatDate(toDelete?.recordedAt, 'full', locale)].filter(Boolean).join(', '),
          film: toDelete?.local?.keepsFilm ? 'yes' : 'no',
        })}
        confirmText={t('v2LibraryDeleteForever')}
        onConfirm={() => toDelete && deleteForever(toDelete)}
      />
    </PageTemplate>
  )
}

interface TrashRowsProps {
  rows: TrashRow[]
  restoringKey: string | null
  onRestore(row: TrashRow): void
  onDelete(row: TrashRow): void
}

function TrashRows({ rows, restoringKey, onRestore, onDelete }: TrashRowsProps) {
  const { t, locale } = useT(libraryPageWords)
  const scroller = useRef<HTMLDivElement>(null)
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => rows[index]?.key ?? index,
    estimateSize: () => ROW_HEIGHT,
    overscan: 6,
    paddingEnd: 24,
  })
  /** First what tells the meetings of a series apart. */
  const factsOf = ({ recordedAt, duration, trashedAt, keptUntil }: TrashRow) =>
    [
      formatDate(recordedAt, 'full', locale),
      formatClock(duration),
      keptUntil && t('v2LibraryTrashKeptUntil', { date: formatDate(keptUntil, 'date', locale) }),
      trashedAt && t('v2LibraryTrashedOn', { date: formatDate(trashedAt, 'full', locale) }),
    ]
      .filter(Boolean)
      .join(' · ')
  return (
    <div ref={scroller} className="-ms-3 -me-gutter min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
      <ul aria-label={t('v2LibraryTrash')} style={{ height: list.getTotalSize() }} className="relative me-2">
        {list.getVirtualItems().map(({ key, index, start, size }) => {
          const row = rows[index]
          if (!row) return null
          return (
            <li
              key={key}
              style={{ top: start, height: size }}
              className="absolute inset-x-0 flex items-center gap-3 rounded-row px-3 hover:bg-hover"
            >
              <span className="min-w-0 flex-1">
                <span title={row.name} className="flex font-label">
                  <bdi className="truncate">{row.name}</bdi>
                </span>
                <span className="block truncate text-small text-tx2">{factsOf(row)}</span>
              </span>
              {row.local && (
                <span className={cn(CHIP_CLASSES, '@2xl/page:flex hidden text-tx2 inset-ring inset-ring-line2')}>
                  <Laptop className="size-3.5" />
                  {t('v2LibraryKeptComputer')}
                </span>
              )}
              {row.local && (
                <Button
                  variant="ghost"
                  aria-label={t('v2LibraryDeleteForeverNamed', { name: row.name })}
                  title={t('v2LibraryDeleteForever')}
                  onClick={() => onDelete(row)}
                >
                  {/* In a narrow window, its words would cover until when the recording is kept. */}
                  <Trash2 className="@2xl/page:hidden" />
                  <span className="@max-2xl/page:hidden">{t('v2LibraryDeleteForever')}</span>
                </Button>
              )}
              <Button
                loading={restoringKey === row.key}
                aria-label={t('v2LibraryRestoreNamed', { name: row.name })}
                onClick={() => onRestore(row)}
              >
                {t('v2LibraryRestore')}
              </Button>
            </li>
          )
        })}
      </ul>
    </div>
  )
}

function useTrashActions() {
  const { t } = useT(libraryPageWords)
  const [restoringKey, setRestoringKey] = useState<string | null>(null)

  async function restore({ key, name, local, session }: TrashRow) {
    setRestoringKey(key)
    try {
      if (local) await restoreLocalFromTrash(local.clientStagingId)
      if (session) await restoreSession(session.id)
      dismissNotify(undoToastOf(local ? localIdOf(local.clientStagingId) : (session?.transcript_id ?? '')))
      notify('success', t('v2LibraryToastRestored'), { body: t('v2LibraryToastRestoredBody', { name }) })
    } catch (error) {
      console.warn('[library] restore failed', key, error)
      notify('error', t('v2LibraryToastRestoreFailed'))
    }
    setRestoringKey((current) => (current === key ? null : current))
    refreshAfterRestore()
  }

  async function deleteForever({ key, name, local }: TrashRow) {
    if (!local) return
    try {
      await deleteLocalForever(local.clientStagingId)
      dismissNotify(undoToastOf(localIdOf(local.clientStagingId)))
      notify('success', t('v2LibraryToastDeletedForever'), { body: t('v2LibraryToastDeletedForeverBody', { name }) })
    } catch (error) {
      console.warn('[library] delete forever failed', key, error)
      notify('error', t('v2LibraryToastDeleteForeverFailed'))
    }
    // Its chat is gone, too.
    refreshEverywhere([...RECORDING_LISTS, CHAT_SESSIONS_KEY])
  }

  return { restoringKey, restore: (row: TrashRow) => void restore(row), deleteForever }
}

async function listLocalTrash(): Promise<TrashedHere[]> {
  const request = desktop.offline.queue.listTrashedLocal()
  const { rows } = await answerOf(request, 'The Trash of this computer could not be read', { rows: [] })
  const films = rows.length > 0 ? (await listScreenSessions()).filter(({ status }) => status === 'stopped') : []
  const ids = films.map((film) => film.transcript_id ?? meetingVideoLinkOfScreen(film.session_id)?.transcriptId)
  return rows.map((row) => ({
    ...row,
    keepsFilm: ids.some((id) => isSameRecording(id, localIdOf(row.clientStagingId))),
  }))
}

async function deleteLocalForever(stagingId: StagingId): Promise<void> {
  const reply = await desktop.offline.queue.deleteLocalRowForever(stagingId)
  if (!reply.ok) throw new Error(`${reply.code}: ${reply.error}`)
}

const startOf = (savedAt: unknown, duration: Seconds | null, source: string | null | undefined) =>
  recordingStart(savedAt, duration ?? 0, sourceGroupOf(source))

const localRow =
  (untitled: string) =>
  (local: TrashedHere): TrashRow => {
    const trashedAt = parseDate(local.trashedAt)
    return {
      key: `local:${local.clientStagingId}`,
      // As in the list.
      name: shownName(local.title ?? '') || nameFromFile(local.sourceFilename) || local.suggestedName || untitled,
      recordedAt: startOf(local.createdAt, local.durationSeconds, localSourceTypeForSurface(local.surface)),
      duration: local.durationSeconds,
      trashedAt,
      keptUntil: trashedAt && startOfDay(trashedAt, LOCAL_TRASH_RETENTION_DAYS),
      local,
    }
  }

const cloudRow =
  (untitled: string) =>
  (session: WorkSession): TrashRow => ({
    key: `session:${session.id}`,
    name: shownName(session.name ?? '') || untitled,
    recordedAt: startOf(session.created_at, session.duration_sec ?? null, session.source_type),
    duration: session.duration_sec ?? null,
    trashedAt: parseDate(session.deleted_at),
    keptUntil: parseDate(session.kept_until),
    session,
  })
