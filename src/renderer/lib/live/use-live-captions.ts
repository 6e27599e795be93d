import type { LiveCaptionsState } from '@bridge/namespaces/live-captions'
import { desktop, isUnserved, logFailure } from '@renderer/lib/desktop'
import { useEffect, useState } from 'react'

/** Whether there are captions to show, and whether their window is open. */
export function useLiveCaptions() {
  const [state, setState] = useState<LiveCaptionsState>({ available: false, open: false })

  useEffect(() => {
    let isReadOutdated = false
    const unsubscribe = desktop.liveCaptions.onState((pushed) => {
      isReadOutdated = true
      setState(pushed)
    })
    desktop.liveCaptions
      .getState()
      .then((read) => isReadOutdated || setState(read), logFailure('[LiveCaptions] state read failed:'))
    return () => {
      isReadOutdated = true
      unsubscribe()
    }
  }, [])

  /** Null where there is no captions window. */
  async function toggle() {
    try {
      const reply = await desktop.liveCaptions.toggle()
      if (reply.ok) setState((current) => ({ ...current, open: reply.open }))
      return reply
    } catch (error) {
      if (isUnserved(error)) return null
      throw error
    }
  }

  return { ...state, toggle }
}
