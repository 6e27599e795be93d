import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { MoreMenuPart } from '@renderer/lib/reader/page'
import { getCloudTrimOptions, trimCloudRecording, undoCloudTrim } from '@renderer/lib/transcript/trim-requests'
import type { TimeSpan } from '@shared/time/spans'
import { useState } from 'react'
import type { ClipRange } from '../clip-range'
import { announceTrim } from './announce-trim'
import { cloudTrimRefusalKey } from './refusals'
import { type TrimDialogData, TrimRecordingDialog } from './TrimRecordingDialog'
import { type CloudTrimState, cloudTrimMoreItems, readCloudTrim } from './trim-menu-items'
import { trimWords } from './words'

interface TrimCloudOptions {
  /** Null for a recording that is kept on this computer. */
  transcriptId: string | null
  /** As the service sent it. */
  trimField: unknown
  isOwner: boolean
  online: boolean
  /** The recording is transcribed. */
  ready: boolean
  silences: () => TimeSpan[]
  onRewriteSummary: (() => void) | null
}

/** Has the cloud trim a recording, or undo that. */
export function useTrimCloud(options: TrimCloudOptions): MoreMenuPart & { trim: CloudTrimState } {
  const { transcriptId, trimField, isOwner, online, ready, onRewriteSummary } = options
  const { t } = useT(trimWords)
  const [data, setData] = useState<TrimDialogData | null>(null)
  const [error, setError] = useState<string | null>(null)
  const trim = readCloudTrim(trimField)

  const [open, isOpening] = useBusyAction(async () => {
    if (!transcriptId) return
    try {
      const { durationSec, lastSpeechSec, trim: current, blocked } = await getCloudTrimOptions(transcriptId)
      if (blocked) return void notify('error', t(cloudTrimRefusalKey(blocked)))
      setError(null)
      setData({ durationSec: durationSec ?? 0, lastSpeechSec, hasVideo: false, current })
    } catch (failure) {
      notify('error', t('v2TrimFailed'), { body: friendlyErrorMessage(failure) })
    }
  })

  const [cut, isCutting] = useBusyAction(async (range: ClipRange) => {
    if (!transcriptId) return
    setError(null)
    try {
      await trimCloudRecording(transcriptId, range)
      setData(null)
      announceTrim({ ids: [transcriptId], isUndone: false, onRewriteSummary })
    } catch (failure) {
      console.error('[Reader] the cloud did not trim the recording:', failure)
      setError(`${t('v2TrimFailed')} ${friendlyErrorMessage(failure)}`)
    }
  })

  const [undo, isUndoing] = useBusyAction(async () => {
    if (!transcriptId) return
    try {
      const { editsKept } = await undoCloudTrim(transcriptId)
      announceTrim({ ids: [transcriptId], isUndone: true, editsKept, onRewriteSummary })
    } catch (failure) {
      console.error('[Reader] the cloud did not undo the trim:', failure)
      notify('error', t('v2TrimUndoFailed'), { body: friendlyErrorMessage(failure) })
    }
  })

  const working = isOpening || isCutting || isUndoing
  return {
    trim,
    items: cloudTrimMoreItems(
      { transcriptId, isOwner, trim, online, ready, working },
      { trim: t('v2TrimMenu'), undo: t('v2TrimUndoMenu') },
      { open: () => void open(), undo: () => void undo() },
    ),
    dialogs: data && (
      <TrimRecordingDialog
        data={data}
        seed={transcriptId ?? ''}
        silences={options.silences()}
        onClose={() => setData(null)}
        onTrim={(range) => void cut(range)}
        working={isCutting}
        percent={null}
        error={error}
        body={t('v2TrimBodyCloud')}
      />
    ),
  }
}
