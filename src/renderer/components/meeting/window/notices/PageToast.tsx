import { cn } from '@renderer/components/ui/cn'
import type { Milliseconds } from '@shared/time/durations'
import { type ReactNode, useEffect, useEffectEvent } from 'react'

interface PageToastProps {
  message: string
  /** Unlike in the application's toasts, the time runs on under the pointer. */
  timeoutMs: Milliseconds
  onTimeout(): void
  /** Its buttons. */
  children: ReactNode
}

/** A toast that belongs to the meeting's page: at its foot, and gone with it. */
export function PageToast({ message, timeoutMs, onTimeout, children }: PageToastProps) {
  const expire = useEffectEvent(onTimeout)
  useEffect(() => {
    const timer = setTimeout(() => expire(), timeoutMs)
    return () => clearTimeout(timer)
  }, [timeoutMs])

  return (
    <div
      role="status"
      className={cn(
        'fixed inset-x-6 bottom-8 z-dock mx-auto flex w-fit max-w-130 items-center gap-3 rounded-menu bg-pop py-3 ps-4 pe-3',
        'animate-pop-in shadow-pop [--from-y:8px]',
      )}
    >
      <span className="min-h-7 content-center">{message}</span>
      {children}
    </div>
  )
}
