import { ConnectButtons } from '@renderer/components/calendar/ConnectButtons'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { calendarConnectionsQuery } from '@renderer/lib/calendar/home-data'
import { isConnected } from '@renderer/lib/calendar/requests'
import { useT } from '@renderer/lib/i18n'
import { postEvent } from '@renderer/lib/reports/events'
import type { CalendarProvider } from '@shared/cloud/calendar'
import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { onboardingWords } from './words'

interface CalendarConnectDialogProps {
  open: boolean
  onClose(): void
}

export function CalendarConnectDialog({ open, onClose }: CalendarConnectDialogProps) {
  const { t } = useT(onboardingWords)
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogContent
        aria-describedby={undefined}
        className="max-w-120"
        // The person comes back from the browser, and the click that brings the window forward may land beside it.
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogTitle className="sr-only">{t('checklistTaskCalendar')}</DialogTitle>
        <CalendarStep onNext={onClose} />
      </DialogContent>
    </Dialog>
  )
}

type StepEvent = 'shown' | 'skipped' | 'connect_clicked' | 'connected'

/** Goes on by itself as soon as a calendar is connected. */
function CalendarStep({ onNext }: { onNext(): void }) {
  const { t } = useT(onboardingWords)
  const connected = isConnected(useQuery(calendarConnectionsQuery).data)

  const report = (event: StepEvent, provider?: CalendarProvider) =>
    void postEvent(`calendar_step_${event}`, { placement: 'getting_started', ...(provider && { provider }) })
  const onShown = useEffectEvent(() => report('shown'))
  useEffect(() => onShown(), [])
  const onConnected = useEffectEvent(() => {
    report('connected')
    onNext()
  })
  useEffect(() => {
    if (connected) onConnected()
  }, [connected])

  return (
    <div className="flex flex-col gap-4">
      <div>
        <h3 className="pe-5 font-strong text-lead">{t('calendarStepTitle')}</h3>
        <p className="mt-2 text-pretty text-tx2">{t('calendarStepReadOnly')}</p>
      </div>
      <div className="flex flex-col gap-2">
        <ConnectButtons variant="outline" size="lg" onConnect={(provider) => report('connect_clicked', provider)} />
      </div>
      <Button
        variant="ghost"
        className="self-end"
        onClick={() => {
          report('skipped')
          onNext()
        }}
      >
        {t('calendarStepSkip')}
      </Button>
    </div>
  )
}
