/*
 * Connects pages to the one recording state of the main process: they read it, change it, and are
 * told when it changes. Every reply and push about the whole state goes through `payloadFor`,
 * because ownership depends on the page that asks. Beside this, the computer is kept awake while
 * something is recorded. The stop that `startRecordingArea` returns ends the pushes and lets the
 * computer sleep again.
 */
import { type MainStatePayload, recording, recordingSubscribers } from '@bridge/namespaces/recording'
import * as schemas from '@bridge/schemas/recording'
import { combineStops, type Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { onUserChanged } from '@main/session'
import { getShell } from '@main/shell'
import { bringForward } from '@main/window/overlays'
import { safeSend } from '@main/window/push'
import { Subscribers } from '@main/window/subscribers'
import type { Unsubscribe } from '@shared/events'
import type { ShellPage } from '@shell/api'
import { isRecording, onRecordingActivityChanged } from './is-recording'
import {
  getInterruptedRecording,
  getPausedTime,
  getRecordingOwner,
  getRecordingState,
  markRecordingInterrupted,
  onRecordingStateChanged,
  setRecordingState,
} from './state'
import { acknowledgeTerminate } from './terminate'
import { hasUnsavedSound } from './unsaved-sound'

/** Desktops show it in their list of what keeps the computer awake. */
const REASON = 'Recording'

export function startRecordingArea(): Stop {
  serve(recording, {
    getState: payloadFor,
    setState: {
      args: [schemas.stateChange],
      // `endedSessionId` only serves the check and is kept out of the patch. A late end is still
      // answered with `ok`, along with the state of the recording that goes on.
      run: (caller, { endedSessionId, ...patch }) => {
        if (patch.kind === 'none' && isAnotherRecording(endedSessionId)) return { ok: true, state: getRecordingState() }
        return { ok: true, state: setRecordingState(patch, caller) }
      },
      refuse: () => ({ ok: false, error: 'state must be an object' }),
    },
    // The order matters: no recording is reported before a missing owner, and `isDestroyed` is
    // asked before the owner's window is used.
    focusOwner: (caller) => {
      const owner = getRecordingOwner()
      if (getRecordingState().kind === 'none') return { focused: false, reason: 'no-active-recording' }
      if (!owner) return { focused: false, reason: 'no-owner' }
      if (owner === caller) return { focused: false, reason: 'is-self' }
      if (owner.isDestroyed()) return { focused: false, reason: 'owner-gone' }
      bringForward(owner.window)
      return { focused: true }
    },
    reportOwnerLost: (caller) => {
      // Only the owner can report its own loss. The same call from another page changes nothing.
      if (caller === getRecordingOwner()) markRecordingInterrupted('renderer-navigated')
    },
    ackTerminate: acknowledgeTerminate,
  })
  return combineStops(serveSubscriptions(), keepAwakeWhileRecording())
}

/**
 * A change of user is pushed like a change of state.
 */
function serveSubscriptions(): Unsubscribe {
  const subscribers = new Subscribers()
  const tell = (page: ShellPage) => safeSend(page, recording.subscribe, payloadFor(page))
  const tellAll = () => subscribers.pages().forEach(tell)
  serve(recordingSubscribers, {
    subscribe: (page) => {
      if (page.isDestroyed()) return { ok: false, error: 'sender destroyed' }
      subscribers.add(page)
      // The page gets the present state at once. Otherwise it would know nothing until the next
      // change.
      tell(page)
      return { ok: true, subscriberId: page.id }
    },
    unsubscribe: (page) => {
      subscribers.remove(page)
      return { ok: true }
    },
  })
  return combineStops(onRecordingStateChanged(tellAll), onUserChanged(tellAll))
}

/**
 * `hasUnsavedSound` is present only when true, so a page has to treat a missing key as false.
 */
function payloadFor(page: ShellPage): MainStatePayload {
  return {
    ...getRecordingState(),
    ...getPausedTime(),
    isOwner: page === getRecordingOwner(),
    interrupted: getInterruptedRecording(),
    ...(hasUnsavedSound() && { hasUnsavedSound: true }),
  }
}

/** The late end of one recording must not clear the state of the next. */
function isAnotherRecording(endedSessionId: string | undefined): boolean {
  // A caller that names no session is not checked, and its end goes through.
  if (endedSessionId === undefined) return false
  const { sessionId, meetingSessionId } = getRecordingState()
  const runningIds = [sessionId, meetingSessionId].filter(Boolean)
  // While `b` runs, an end for `a` gives true and is ignored, and an end for `b` gives false and
  // clears the state. If the running state has no id at all, there is nothing to compare and the
  // end goes through.
  return runningIds.length > 0 && !runningIds.includes(endedSessionId)
}

/** A computer that falls asleep ends the capture. */
function keepAwakeWhileRecording(): Unsubscribe {
  const { sleep } = getShell()
  let release: Unsubscribe | undefined

  function setAwake(isAwake: boolean): void {
    if (isAwake) {
      // Activity can be reported several times during one recording. `??=` takes the two blocks
      // once, so a single release is enough to undo them.
      release ??= combineStops(sleep.block('display', REASON), sleep.block('system', REASON))
    } else {
      release?.()
      // Without this the next recording would find the old release and take no new blocks.
      release = undefined
    }
  }

  // Stopping in the middle of a recording also gives the blocks back, since no later change would
  // do it.
  return combineStops(
    onRecordingActivityChanged(() => setAwake(isRecording())),
    () => setAwake(false),
  )
}
