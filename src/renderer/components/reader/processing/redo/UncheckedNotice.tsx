import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { localStore } from '@renderer/lib/local-store'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { CloudImproveQuestion } from '../cloud-improve/CloudImproveQuestion'
import { useCloudImprove } from '../cloud-improve/use-cloud-improve'
import { readerProcessingWords } from '../words'
import { RedoLocalDialog } from './RedoLocalDialog'
import { startRedo, useRedoStatus } from './use-redo'

/** After a recording on a slow computer, whose check had no time for all of it. Another run hears all of it. */
export function UncheckedNotice({ recording }: { recording: OpenRecording }) {
  const { t } = useT(readerProcessingWords)
  const { onlyHere, detail } = recording
  const improve = useCloudImprove(detail)
  const redo = useRedoStatus(improve.stagingId)
  useRefreshAfterCheck(improve.stagingId, detail.local?.isEnriching === true)
  const [isAsking, setAsking] = useState(false)
  const dismissedKey = namespacedCacheKey('unchecked-dismissed', improve.stagingId ?? '')
  const [dismissed, setDismissed] = useState<string>()
  const isDismissed = dismissed === dismissedKey || localStore.read(dismissedKey) !== null
  const isReplaced = Boolean(redo?.running || improve.status?.phase || improve.status?.undo)

  function dismiss() {
    setDismissed(dismissedKey)
    localStore.write(dismissedKey, '1')
  }

  if (!improve.stagingId || !detail.isOwner || !redo?.isUnchecked || isReplaced || isDismissed) return null
  return (
    <>
      <NotificationBanner
        intent="info"
        title={t('uncheckedTitle')}
        body={t('uncheckedBody')}
        action={{ label: t(onlyHere ? 'uncheckedRedo' : 'cloudImprove'), onClick: () => setAsking(true) }}
        onDismiss={dismiss}
      />
      {!onlyHere && <CloudImproveQuestion stagingId={improve.stagingId} open={isAsking} onOpenChange={setAsking} />}
      {onlyHere && isAsking && (
        <RedoLocalDialog
          recording={recording}
          mode="transcript"
          onClose={() => setAsking(false)}
          onStart={(request) => startRedo(recording, onlyHere, request)}
        />
      )}
    </>
  )
}

function useRefreshAfterCheck(stagingId: string | null, isFinishing: boolean): void {
  const queries = useQueryClient()
  const wasFinishing = useRef(isFinishing)
  useEffect(() => {
    if (wasFinishing.current && !isFinishing)
      void queries.invalidateQueries({ queryKey: queryKeys.redoStatus(stagingId) })
    wasFinishing.current = isFinishing
  }, [isFinishing, stagingId, queries])
}
