import { Button, type ButtonProps } from '@renderer/components/ui/Button'
import { CALENDAR_NAMES, useConnectCalendar } from '@renderer/lib/calendar/use-connect-calendar'
import { CALENDAR_PROVIDERS, type CalendarProvider } from '@shared/cloud/calendar'
import { usePromptStore } from './prompt-store'

interface ConnectButtonsProps extends Pick<ButtonProps, 'size' | 'variant'> {
  onConnect?(provider: CalendarProvider): void
}

/** Opens the page of a provider in the browser. */
export function ConnectButtons({ onConnect, ...look }: ConnectButtonsProps) {
  const { connect, connecting } = useConnectCalendar()

  function press(provider: CalendarProvider) {
    // Whoever turned the invitation down before has now thought better of it.
    usePromptStore.setState({ isEngaged: true, isDismissed: false })
    onConnect?.(provider)
    void connect(provider)
  }

  return CALENDAR_PROVIDERS.map((provider) => (
    <Button
      key={provider}
      {...look}
      loading={connecting === provider}
      disabled={connecting !== null}
      onClick={() => press(provider)}
    >
      {CALENDAR_NAMES[provider]}
    </Button>
  ))
}
