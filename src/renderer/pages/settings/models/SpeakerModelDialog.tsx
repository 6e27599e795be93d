import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import { SpeakerModelCard } from './SpeakerModelCard'
import { modelWords } from './words'

export function SpeakerModelDialog(props: { open: boolean; onOpenChange(open: boolean): void }) {
  const { t } = useT(modelWords)
  return (
    <Dialog {...props}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('localSpeakerModelTitle')}</DialogTitle>
          <DialogDescription>{t('localSpeakerModelBody')}</DialogDescription>
        </DialogHeader>
        <SpeakerModelCard />
      </DialogContent>
    </Dialog>
  )
}
