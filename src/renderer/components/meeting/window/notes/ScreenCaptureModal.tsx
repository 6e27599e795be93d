import type { ScreenPicture } from '@bridge/namespaces/meeting'
import { ImageCropper } from '@renderer/components/crop/ImageCropper'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import { windowWords } from '../words'

interface ScreenCaptureModalProps {
  picture: ScreenPicture
  /** With the chosen part, or with the whole picture when none was chosen. */
  onCapture(dataUrl: string): void
  onClose(): void
}

export function ScreenCaptureModal({ picture, onCapture, onClose }: ScreenCaptureModalProps) {
  const { t } = useT(windowWords)
  const { dataUrl, width, height } = picture
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="max-w-none">
        <DialogHeader>
          <DialogTitle>{t('screenshotTitle')}</DialogTitle>
          <DialogDescription>{t('screenshotHint')}</DialogDescription>
        </DialogHeader>
        {/* The words and buttons need the rest of the window's height. */}
        <div className="mx-auto w-full" style={{ maxWidth: `calc((100vh - 290px) * ${width / height})` }}>
          <ImageCropper
            fitAspect
            imageSrc={dataUrl}
            imageWidth={width}
            imageHeight={height}
            confirmLabel={t('screenshotAdd')}
            onCrop={(part) => {
              onCapture(part.dataUrl)
              onClose()
            }}
            onCancel={onClose}
          />
        </div>
      </DialogContent>
    </Dialog>
  )
}
