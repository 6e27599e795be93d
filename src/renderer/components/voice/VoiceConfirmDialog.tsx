import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useT } from '@renderer/lib/i18n'
import { useState } from 'react'
import { voiceWords } from './words'

interface VoiceConfirmDialogProps {
  title: string
  body: string
  confirmLabel: string
  /** When it rejects, the dialog says so and stays open. */
  onConfirm(): Promise<unknown>
  onClose(): void
}

/** Before a voice, a sample or a request is deleted. Mounted while it is open. */
export function VoiceConfirmDialog({ title, body, confirmLabel, onConfirm, onClose }: VoiceConfirmDialogProps) {
  const { t } = useT(voiceWords)
  const [hasFailed, setFailed] = useState(false)
  async function confirm(): Promise<boolean> {
    setFailed(false)
    try {
      await onConfirm()
      return true
    } catch (error) {
      console.warn('[People] a voice was not deleted:', error)
      setFailed(true)
      return false
    }
  }
  return (
    <ConfirmDialog
      open
      onOpenChange={onClose}
      variant="destructive"
      title={title}
      description={
        <>
          <p>{body}</p>
          {hasFailed && (
            <p role="alert" className="mt-2 text-bad">
              {t('deleteFailed')}
            </p>
          )}
        </>
      }
      confirmText={confirmLabel}
      onConfirm={confirm}
    />
  )
}
