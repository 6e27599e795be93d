/*
 * Offers the cloud or the setup when transcription on this computer isn't ready. The start screen
 * store drives it: a reason in notReady opens the dialog, and setting notReady to null closes it.
 */
import { Button } from '@renderer/components/ui/Button'
import { DialogClose } from '@renderer/components/ui/Dialog'
import { QuestionDialog } from '@renderer/components/ui/QuestionDialog'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { joinSentences } from '@shared/text/sentences'
import { startScreenWords } from './start-words'

/**
 * Both missing cases lead to the same advice, so they share a text.
 */
const REASONS = {
  'no-engine': 'startNotReadySetUp',
  'no-model': 'startNotReadySetUp',
  downloading: 'startNotReadyDownloading',
  redownload: 'startRedownload',
} as const

/** Asked when a start is set to this computer, which can't transcribe yet. */
export function NotReadyDialog({ onStartOnCloud, onSetUp }: { onStartOnCloud(): void; onSetUp(): void }) {
  const { t } = useT(startScreenWords)
  const common = useT(commonWords)
  const reason = useStartScreenStore((screen) => screen.notReady?.reason)
  // Without a reason there is nothing to explain, and nothing is rendered. The cloud button isn't
  // wrapped in DialogClose, so closing after that choice is left to its handler; the other two
  // buttons close the dialog themselves.
  if (!reason) return null

  return (
    <QuestionDialog
      title={t('startNotReadyTitle')}
      description={joinSentences(t(REASONS[reason]), t('startNotReadyCloud'))}
      onOpenChange={() => useStartScreenStore.setState({ notReady: null })}
    >
      <DialogClose asChild>
        <Button variant="ghost">{common.t('cancel')}</Button>
      </DialogClose>
      <Button onClick={onStartOnCloud}>{t('startNotReadyCloudAction')}</Button>
      <DialogClose asChild>
        <Button variant="main" onClick={onSetUp}>
          {t('startNotReadySetUpAction')}
        </Button>
      </DialogClose>
    </QuestionDialog>
  )
}
