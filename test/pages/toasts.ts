import { type ToastT, toast } from 'sonner'

/** Returns the toasts shown from now on, also those that take the place of an earlier one. */
export function watchToasts() {
  const earlier = new Set(toast.getHistory())
  return () =>
    (toast.getHistory().filter((shown) => !earlier.has(shown)) as ToastT[]).map(({ type, title, description }) =>
      `${type}: ${title}. ${description ?? ''}`.trim(),
    )
}
