/** A page has one listener for each event of the engine, and may run several managers: events are routed by session. */

import { desktop } from '@renderer/lib/desktop'
import type { Unsubscribe } from '@shared/events'
import type { WhisperStreamingErrorEvent, WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'
import { LOG_TAG } from './log-tag'
import { followCaptions, reportLivePreviewPace } from './preview-pace'

interface SessionListener {
  handleTurn(turn: WhisperStreamingTurnEvent): void
  handleSpeakerUpdate(update: LiveSpeakerUpdate): void
  handleStreamingError(error: WhisperStreamingErrorEvent): void
}

/**
 * An entry lives from subscribing to unsubscribing. An event for a session that is not in the map
 * finds no owner and is dropped, so late turns of a closed session do no harm to the others.
 */
const managersBySession = new Map<string, SessionListener>()
const ownerOf = (sessionId: string) => managersBySession.get(sessionId)

/**
 * Binding happens with the first session and is never undone. A second binding would hand each
 * turn to its listener twice.
 */
let isBound = false

export function listenToSession(sessionId: string, listener: SessionListener): Unsubscribe {
  if (!isBound) bindSubscriptions()
  isBound = true
  // One listener per session: a later one for the same id takes the place of the earlier.
  managersBySession.set(sessionId, listener)
  return () => void managersBySession.delete(sessionId)
}

function bindSubscriptions(): void {
  const { streaming, speakers } = desktop.offline
  streaming.onBegin(({ sessionId, id }) => ownerOf(sessionId) && console.info(`${LOG_TAG} begin`, id))
  streaming.onTermination((end) => ownerOf(end.sessionId) && console.info(`${LOG_TAG} termination`, end))
  streaming.onTurn((turn) => ownerOf(turn.sessionId)?.handleTurn(turn))
  streaming.onError((error) => ownerOf(error.sessionId)?.handleStreamingError(error))
  // Pace and caption state skip the routing by session, and go to the same two functions whoever
  // is listening.
  streaming.onPace(reportLivePreviewPace)
  desktop.liveCaptions.onState(followCaptions)
  speakers.onUpdate((update) => ownerOf(update.sessionId)?.handleSpeakerUpdate(update))
}
