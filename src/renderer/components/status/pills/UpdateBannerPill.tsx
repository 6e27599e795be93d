/*
 * Follows the status in the update store: a progress bar while an update is fetched, a restart
 * button when it is ready, and retry and dismiss after an error. The component keeps no state of
 * its own. Its buttons call the actions of the store, and the next look depends on the status
 * found there.
 */
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { inOwnLanguage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { useUpdateStore } from '@renderer/lib/updates/store'
import { RotateCw, X } from 'lucide-react'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'

export function UpdateBannerPill() {
  const { t } = useT(statusWords)
  const update = useUpdateStore()

  switch (update.status) {
    // An available update already looks like one being downloaded, so the pill keeps its text when
    // the status moves on.
    case 'available':
    case 'downloading': {
      const text = t('updatePillDownloading')
      const bar = <ProgressBar value={update.downloadPercent} label={text} className="w-9" />
      return <SidebarPill tone="warn" text={text} detail={bar} />
    }
    case 'ready': {
      const restart = (
        <Button size="sm" onClick={() => update.installUpdate()}>
          {t('updatePillRestart')}
        </Button>
      )
      return <SidebarPill tone="ok" text={t('updatePillReady')} actions={restart} />
    }
    case 'error': {
      const actions = (
        <>
          <IconButton size="sm" label={t('updatePillRetry')} onClick={() => update.checkForUpdates()}>
            <RotateCw className="size-3.5" />
          </IconButton>
          <IconButton size="sm" label={t('statusDismiss')} onClick={() => update.dismiss()}>
            <X className="size-3.5" />
          </IconButton>
        </>
      )
      // The message of the error appears only as the title, after inOwnLanguage. Without a message
      // there is no title.
      return (
        <SidebarPill
          tone="bad"
          text={t('updatePillFailed')}
          title={update.errorMessage ? inOwnLanguage(update.errorMessage) : undefined}
          actions={actions}
        />
      )
    }
    // A status without a case of its own shows nothing, and so would a newly added one.
    default:
      return null
  }
}
