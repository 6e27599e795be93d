import { TemplatePicker } from '@renderer/components/notes/templates/TemplatePicker'
import { Button } from '@renderer/components/ui/Button'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { friendlyErrorMessage } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { notesModels } from '@renderer/meeting/session/save-input'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Sparkles } from 'lucide-react'
import { windowWords } from '../words'

interface ReEnhanceBarProps {
  meetingSessionId: string
  onEnhanced(markdown: string): void
}

/** Writes the notes anew from the person's own, by the chosen template. A failure leaves the present ones. */
export function ReEnhanceBar({ meetingSessionId, onEnhanced }: ReEnhanceBarProps) {
  const { t } = useT(windowWords)
  const template = useMeetingStore((meeting) => meeting.selectedTemplate)

  const [enhance, isBusy] = useBusyAction(async () => {
    const result = await meetingSaveService
      .enhanceAgain(meetingSessionId, { templateId: template?.id ?? null, ...notesModels() })
      .catch((error: unknown) => ({ failure: { error: friendlyErrorMessage(error) } }))
    if ('markdown' in result) onEnhanced(result.markdown)
    else notify('error', t('meetingAppReEnhanceFailed'), { body: result.failure.error })
  })

  return (
    <div className="flex items-center gap-2">
      <TemplatePicker selected={template} onSelect={useMeetingStore.getState().setSelectedTemplate} disabled={isBusy} />
      <Button variant="ai" size="sm" loading={isBusy} onClick={enhance}>
        <Sparkles className="size-3.5" />
        {t('meetingAppReEnhance')}
      </Button>
    </div>
  )
}
