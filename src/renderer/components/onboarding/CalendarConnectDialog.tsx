import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { calendarConnectionsQuery } from '@renderer/lib/calendar/home-data'
import { isConnected, startCalendarConnect } from '@renderer/lib/calendar/requests'
import { useT } from '@renderer/lib/i18n'
import { postEvent } from '@renderer/lib/reports/events'
import type { CalendarProvider } from '@shared/cloud/calendar'
import { useQuery } from '@tanstack/react-query'
import { Calendar } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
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
        <CalendarStep placement="getting_started" onNext={onClose} />
      </DialogContent>
    </Dialog>
  )
}

type StepEvent = 'shown' | 'skipped' | 'connect_clicked' | 'connected'

/** Goes on by itself as soon as a calendar is connected. */
function CalendarStep({ placement, onNext }: { placement: string; onNext(): void }) {
  const { t } = useT(onboardingWords)
  const [state, setState] = useState<'asking' | 'waiting' | 'failed'>('asking')
  const connected = isConnected(useQuery(calendarConnectionsQuery).data)

  const report = useEffectEvent((event: StepEvent, provider?: CalendarProvider) => {
    void postEvent(`calendar_step_${event}`, { placement, ...(provider && { provider }) })
  })
  useEffect(() => report('shown'), [])

  const finish = useEffectEvent(() => {
    report('connected')
    onNext()
  })
  useEffect(() => {
    if (connected) finish()
  }, [connected])

  const [connect, isOpening] = useBusyAction(async (provider: CalendarProvider) => {
    void postEvent('calendar_step_connect_clicked', { placement, provider })
    const opened = await startCalendarConnect(provider).catch(() => ({ ok: false }))
    setState(opened.ok ? 'waiting' : 'failed')
  })

  return (
    <div className="flex flex-col gap-4">
      <div>
        <h3 className="pe-5 font-strong text-lead">{t('calendarStepTitle')}</h3>
        <p className="mt-2 text-pretty text-tx2">{t('calendarStepReadOnly')}</p>
      </div>
      <div className="flex flex-col gap-2">
        <Button variant="outline" size="lg" disabled={isOpening} onClick={() => connect('google')}>
          <Calendar />
          {t('calendarStepGoogle')}
        </Button>
        <Button variant="outline" size="lg" disabled={isOpening} onClick={() => connect('outlook')}>
          <Calendar />
          {t('calendarStepOutlook')}
        </Button>
      </div>
      {state === 'waiting' && (
        <p role="status" className="text-small text-tx2">
          {t('calendarStepWaiting')}
        </p>
      )}
      {state === 'failed' && <Alert variant="destructive">{t('calendarStepFailed')}</Alert>}
      <Button
        variant="ghost"
        className="self-end"
        onClick={() => {
          void postEvent('calendar_step_skipped', { placement })
          onNext()
        }}
      >
        {t('calendarStepSkip')}
      </Button>
    </div>
  )
}
