import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { type MoreMenuPart, useReaderPage } from '@renderer/lib/reader/page'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { StagingId } from '@shared/ids'
import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ClipRange } from '../clip-range'
import { announceTrim } from './announce-trim'
import { trimRefusalKey } from './refusals'
import { type TrimDialogData, TrimRecordingDialog } from './TrimRecordingDialog'
import { trimMoreItems } from './trim-menu-items'
import { trimWords } from './words'

interface TrimLocalOptions {
  clientStagingId: StagingId | null
  /** As the page names the recording. */
  transcriptId: string
  isOwner: boolean
  /** Where the trimmed recording begins in the whole one. */
  trimmedFrom: Seconds
  /** Something else on this computer works on the recording. */
  otherWorkRunning: boolean
  silences: () => TimeSpan[]
  onRewriteSummary: (() => void) | null
}

/** Trims a recording that is kept on this computer, and undoes that. */
export function useTrimLocal(options: TrimLocalOptions): MoreMenuPart {
  const { clientStagingId, transcriptId, isOwner, otherWorkRunning, onRewriteSummary } = options
  const { t } = useT(trimWords)
  const { clock, seek } = useReaderPage()
  const [data, setData] = useState<TrimDialogData | null>(null)
  const [percent, setPercent] = useState(0)
  const [error, setError] = useState<string | null>(null)
  const status = useQuery({
    queryKey: ['trim-status', clientStagingId],
    queryFn: () => clientStagingId && desktop.offline.trim.status(clientStagingId).catch(logFailure('[Reader] trim:')),
    enabled: clientStagingId !== null,
    staleTime: 0,
  })
  useSubscription(desktop.offline.trim.onProgress, (progress) => {
    if (progress.clientStagingId === clientStagingId) setPercent(progress.percent)
  })
  useSubscription(desktop.offline.queue.onRecordingsChanged, () => void (clientStagingId && status.refetch()))

  /** The same moment has another time now. The player takes its place over to the new file. */
  function finish(isUndone: boolean, moved: Seconds, end: Seconds) {
    const time = (clock.now() ?? 0) + moved
    seek(time >= 0 && time < end ? time : 0)
    announceTrim({ ids: [transcriptId, clientStagingId ?? ''], isUndone, onRewriteSummary })
  }

  async function open() {
    if (!clientStagingId) return
    const reply = await desktop.offline.trim.options(clientStagingId).catch(asFailure)
    setError(null)
    setPercent(0)
    if (reply.ok) setData(reply)
    else notify('error', t(trimRefusalKey(reply.code, false)))
  }

  const [trim, isTrimming] = useBusyAction(async ({ startSec, endSec }: ClipRange) => {
    if (!clientStagingId) return
    setError(null)
    const reply = await desktop.offline.trim.run({ clientStagingId, startSec, endSec }).catch(asFailure)
    if (!reply.ok) return setError(t(trimRefusalKey(reply.code, false)))
    setData(null)
    finish(false, -startSec, endSec - startSec)
  })

  const [undo, isUndoing] = useBusyAction(async () => {
    if (!clientStagingId) return
    const reply = await desktop.offline.trim.undo(clientStagingId).catch(asFailure)
    if (reply.ok) finish(true, options.trimmedFrom, Infinity)
    else notify('error', t(trimRefusalKey(reply.code, true)))
  })

  const state = {
    clientStagingId,
    isOwner,
    status: status.data ?? null,
    otherWorkRunning: otherWorkRunning || isTrimming || isUndoing,
  }
  return {
    items: trimMoreItems(
      state,
      { trim: t('v2TrimMenu'), undo: t('v2TrimUndoMenu') },
      { open: () => void open(), undo: () => void undo() },
    ),
    dialogs: data && (
      <TrimRecordingDialog
        data={data}
        seed={transcriptId}
        silences={options.silences()}
        onClose={() => setData(null)}
        onTrim={(range) => void trim(range)}
        working={isTrimming}
        percent={percent}
        error={error}
      />
    ),
  }
}

function asFailure(error: unknown) {
  console.error('[Reader] trim failed:', error)
  return { ok: false, code: 'WRITE_FAILED' } as const
}
