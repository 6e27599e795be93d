import { type NotifyOptions, notify } from '@renderer/lib/notify'
import { useRef, useState } from 'react'
import { getCurrentUserId } from './current-user'

/**
 * Tells what went wrong when the dialog that would show it has been closed meanwhile. Whoever has signed in since is told
 * nothing. The ref is for an element in that dialog.
 */
export function useNotifyIfClosed<Place extends Element>() {
  const place = useRef<Place>(null)
  const [userId] = useState(getCurrentUserId)
  const notifyIfClosed = (problem: string, options?: NotifyOptions) => {
    const isOpen = Boolean(place.current?.closest('[role=dialog][data-state=open]'))
    if (!isOpen && getCurrentUserId() === userId) notify('error', problem, options)
  }
  return [place, notifyIfClosed] as const
}
