import { SECOND } from '@shared/time/durations'
import { toast } from 'sonner'

const DEFAULT_DURATION = {
  success: 4 * SECOND,
  info: 5 * SECOND,
  warning: 8 * SECOND,
  error: 10 * SECOND,
  progress: Number.POSITIVE_INFINITY,
}

/** Enough to read it, to think, and to get there by keyboard. */
const TIME_TO_ACT = 10 * SECOND

/** Two buttons get a line of their own under the words. */
const BUTTON_PAIR_CLASSNAMES = { toast: 'flex-wrap justify-end', content: 'basis-4/5', closeButton: 'hidden' }

type NotifyIntent = keyof typeof DEFAULT_DURATION

export interface NotifyOptions {
  body?: string
  /** In ms. `Infinity` keeps the toast until it is dismissed. */
  duration?: number
  action?: { label: string; onClick(): void }
  cancel?: { label: string; onClick?(): void }
  /** A toast with the same id replaces the earlier one. */
  id?: string | number
}

/** Shows a toast and returns its id. */
export function notify(intent: NotifyIntent, title: string, options: NotifyOptions = {}): string | number {
  const leastDuration = options.action ? TIME_TO_ACT : 0
  const { body, duration = Math.max(DEFAULT_DURATION[intent], leastDuration), cancel, ...rest } = options
  return toast[intent === 'progress' ? 'loading' : intent](title, {
    ...rest,
    description: body,
    duration,
    classNames: cancel && options.action && BUTTON_PAIR_CLASSNAMES,
    cancel: cancel && { label: cancel.label, onClick: () => cancel.onClick?.() },
  })
}

export function dismissNotify(id: string | number): void {
  toast.dismiss(id)
}
