import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { type MoreMenuPart, useReaderPage } from '@renderer/lib/reader/page'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'
import { SECOND } from '@shared/time/durations'
import { useSyncExternalStore } from 'react'
import { useRedoStatus } from '../../processing/redo/use-redo'
import { useAfterStopData } from '../../processing/use-after-stop'
import { writeSummary } from '../../summary/local-summary'
import { useRegenerate } from '../../summary/regenerate'
import { silencesFromWords } from './trim-range'
import { useCloudTrimmedPlayback } from './use-cloud-trimmed-playback'
import { useTrimCloud } from './use-trim-cloud'
import { useTrimLocal } from './use-trim-local'

/** "Trim recording..." and "Undo trim", and the player that keeps to what is left. */
export function useTrimMenu(recording: OpenRecording): MoreMenuPart {
  const { id, onlyHere, detail, duration, savesTo } = recording
  const { clock } = useReaderPage()
  const { isOnline } = useNetworkState()
  const data = useAfterStopData(detail)
  const redo = useRedoStatus(onlyHere)
  const [regenerate] = useRegenerate(recording)

  const rewrite = () => void (onlyHere ? writeSummary(onlyHere, data) : regenerate())
  const common = {
    isOwner: detail.isOwner,
    silences: () => silencesFromWords(layOutTranscript(detail).words, 1 / SECOND, duration),
    onRewriteSummary: data.hasSummary ? rewrite : null,
  }
  const local = useTrimLocal({
    ...common,
    clientStagingId: onlyHere,
    transcriptId: id,
    trimmedFrom: detail.local?.trimmedFrom ?? 0,
    otherWorkRunning: Boolean(redo?.running) || data.enriching || detail.local?.isEnriching === true,
  })
  const cloud = useTrimCloud({
    ...common,
    transcriptId: savesTo === 'cloud' ? id : null,
    trimField: detail.trim,
    online: isOnline,
    ready: detail.status === 'completed',
  })
  useCloudTrimmedPlayback(useSyncExternalStore(clock.subscribe, clock.media), cloud.trim)
  return onlyHere ? local : cloud
}
