/*
 * Connects one pause timer, shared by all windows, to the bridge. Requests from pages change the
 * pause, and each change is sent as a snapshot to the subscribed pages, whichever page asked for
 * it. Losing the recording's page resumes the pause.
 */
import { smartPause, smartPauseSubscribers } from '@bridge/namespaces/smart-pause'
import { count } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/smart-pause'
import { combineStops, type Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { safeSend } from '@main/window/push'
import { Subscribers } from '@main/window/subscribers'
import * as z from 'zod'
import { onRecordingInterrupted } from '../state'
import { SmartPause } from './smart-pause'

export function startSmartPause(): Stop {
  const pause = new SmartPause()
  const subscribers = new Subscribers()
  serve(smartPause, {
    start: { args: [schemas.pause], run: (_, request) => pause.startPause(request) },
    confirmStillThere: () => pause.confirmStillThere(),
    resume: () => pause.resumeFromPaused(),
    terminate: { args: [z.string(), count.optional()], run: (_, reason, turns) => pause.terminate(reason, turns) },
    getState: () => pause.getSmartPauseState(),
  })
  serve(smartPauseSubscribers, {
    subscribe: (page) => subscribers.add(page),
    unsubscribe: (page) => subscribers.remove(page),
  })
  // Stopping has to clear the timers as well as the listeners: a pending one would otherwise still
  // move the pause to its next state.
  return combineStops(
    pause.on('changed', (snapshot) => {
      for (const page of subscribers.pages()) safeSend(page, smartPause.subscribe, snapshot)
    }),
    // The page that would have ended the pause is gone.
    onRecordingInterrupted(() => pause.resumeFromPaused()),
    () => pause.clearTimers(),
  )
}
