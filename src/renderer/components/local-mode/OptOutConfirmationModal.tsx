import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useT } from '@renderer/lib/i18n'
import { useOfflineOptOutStore } from '@renderer/lib/local-mode/opt-out'
import { localModeViewWords } from './words'

interface OptOutConfirmationModalProps {
  open: boolean
  onOpenChange(open: boolean): void
  onConfirm(): void
}

/** Open it for the first tick on "only on this computer" while `confirmedThisSession` is false. It sets that itself. */
export function OptOutConfirmationModal({ onConfirm, ...dialog }: OptOutConfirmationModalProps) {
  const { t } = useT(localModeViewWords)

  function confirm() {
    useOfflineOptOutStore.getState().confirm()
    onConfirm()
  }

  return (
    <ConfirmDialog
      {...dialog}
      title={t('optOutTitle')}
      description={t('optOutBody')}
      confirmText={t('optOutConfirm')}
      onConfirm={confirm}
    />
  )
}
