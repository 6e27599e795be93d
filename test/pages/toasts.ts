import { type ToastT, toast } from 'sonner'

/** Returns the toasts shown from now on. */
export function watchToasts() {
  const earlier = toast.getHistory().length
  return () =>
    (toast.getHistory().slice(earlier) as ToastT[]).map(({ type, title, description }) =>
      `${type}: ${title}. ${description ?? ''}`.trim(),
    )
}
