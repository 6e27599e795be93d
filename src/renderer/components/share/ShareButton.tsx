import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { Share2 } from 'lucide-react'
import { useState } from 'react'
import { type SharedRecording, ShareModal } from './ShareModal'
import { shareWords } from './words'

export function ShareButton(recording: SharedRecording) {
  const { t } = useT(shareWords)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button variant="ghost" onClick={() => setOpen(true)}>
        <Share2 className="size-4" />
        {t('shareOpen')}
      </Button>
      <ShareModal open={isOpen} onOpenChange={setOpen} {...recording} />
    </>
  )
}
