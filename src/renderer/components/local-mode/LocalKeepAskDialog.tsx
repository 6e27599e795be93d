import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { setDesktopSetting } from '@renderer/lib/settings'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { StagingId } from '@shared/ids'
import { localIdOf } from '@shared/recordings/ids'
import { useState } from 'react'
import { localModeViewWords } from './words'

const LOCAL_KEEP_ASK_SETTING = 'local_keep_ask_pending'

/** Asks once whether recordings kept here should also keep their text in the cloud. Closing it means no. */
export function LocalKeepAskDialog() {
  const { t } = useT(localModeViewWords)
  const [stagingId, setStagingId] = useState<StagingId | null>(null)
  useSubscription(desktop.offline.sync.onKeepTextQuestion, ({ clientStagingId }) => setStagingId(clientStagingId))
  useSubscription(onSignOutCleanup, () => setStagingId(null))

  function reportFailure(error: unknown) {
    console.warn('[LocalKeepAsk] answer not saved:', error)
    notify('error', t('v2SettingsSaveFailed'))
  }

  function endQuestion() {
    setStagingId(null)
    setDesktopSetting(LOCAL_KEEP_ASK_SETTING, 'false').catch(reportFailure)
  }

  const [keepInCloud, isSaving] = useBusyAction(async () => {
    if (stagingId) await keepTextInCloud(stagingId).then(endQuestion, reportFailure)
  })

  return (
    <Dialog open={stagingId !== null} onOpenChange={isSaving ? undefined : endQuestion}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('localKeepAskTitle')}</DialogTitle>
          <DialogDescription>{t('localKeepAskBody')}</DialogDescription>
        </DialogHeader>
        <DialogFooter className="flex-col">
          <DialogClose asChild>
            <Button disabled={isSaving}>{t('localKeepAskHere')}</Button>
          </DialogClose>
          <Button variant="main" loading={isSaving} onClick={keepInCloud}>
            {t('localKeepAskCloud')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** The recording first: after a failure the person may still answer no, and the default must then be unchanged. */
async function keepTextInCloud(localStagingId: StagingId): Promise<void> {
  const reply = await desktop.syncScope.flip({
    resourceType: 'transcript',
    resourceId: localIdOf(localStagingId),
    localStagingId,
    fromScope: 'local',
    toScope: 'text',
  })
  if (!reply.ok) throw new Error(reply.code)
  await setDesktopSetting('offline_default_sync_level', 'text')
}
