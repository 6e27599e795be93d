import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { useState } from 'react'

interface VoiceConfirmDialogProps {
  title: string
  body: string
  confirmLabel: string
  /** Shown when `onConfirm` rejects. The dialog then stays open. */
  failure: string
  onConfirm(): Promise<unknown>
  onClose(): void
}

/** Before a voice, a sample or a request is deleted. Mounted while it is open. */
export function VoiceConfirmDialog({
  title,
  body,
  confirmLabel,
  failure,
  onConfirm,
  onClose,
}: VoiceConfirmDialogProps) {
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
              {failure}
            </p>
          )}
        </>
      }
      confirmText={confirmLabel}
      onConfirm={confirm}
    />
  )
}
