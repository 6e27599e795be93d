/** What records, across all windows, and which page holds the capture. A capture dies with that page's document. */

import type { InterruptedRecordingInfo, PausedTime, RecordingState } from '@bridge/namespaces/recording'
import { getCurrentUserId } from '@main/session'
import { type DocumentLoss, watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import { Emitter, type Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import type { ShellPage } from '@shell/api'

const log = createLogger('recording-state')

const IDLE: RecordingState = { kind: 'none' }

const events = new Emitter<{ changed: []; interrupted: [info: InterruptedRecordingInfo] }>()
let state = IDLE
let pausedTime: PausedTime = {}
let owner: { page: ShellPage; stopWatching: Unsubscribe } | null = null
let interrupted: { info: InterruptedRecordingInfo; userId: UserId | null } | null = null

export function getRecordingState(): RecordingState {
  return state
}

export function getPausedTime(): PausedTime {
  return pausedTime
}

export function getRecordingOwner(): ShellPage | null {
  return owner?.page ?? null
}

/** What the last loss of an owner left behind, until the next capture starts. Nobody else learns its title. */
export function getInterruptedRecording(): InterruptedRecordingInfo | null {
  return interrupted?.userId === getCurrentUserId() ? interrupted.info : null
}

export function onRecordingStateChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}

export function onRecordingInterrupted(listener: (info: InterruptedRecordingInfo) => void): Unsubscribe {
  return events.on('interrupted', listener)
}

/** The only writer. A page that names a kind becomes the owner; one that only pauses does not. */
export function setRecordingState(patch: Partial<RecordingState>, announcer?: ShellPage): RecordingState {
  const merged = { ...state, ...patch }
  if (merged.kind === 'none') {
    setOwner(null)
    pausedTime = {}
    state = IDLE
  } else {
    if (patch.kind && announcer && !announcer.isDestroyed()) setOwner(announcer)
    interrupted = null
    pausedTime = addUpPauses(merged.startedAt === state.startedAt ? pausedTime : {}, merged.paused === true)
    state = merged
  }
  events.emit('changed')
  return state
}

/** Declares the capture lost with its page. False when nothing records. */
export function markRecordingInterrupted(reason: DocumentLoss): boolean {
  const { kind, paused: _paused, ...identity } = state
  if (kind === 'none') return false
  log.warn(
    `capture lost with its page (${reason}, kind ${kind}, meeting ${identity.meetingSessionId ?? 'n/a'}); clearing the recording flag`,
  )
  const info = { kind, ...identity, interruptedAt: Date.now(), reason }
  interrupted = { info, userId: getCurrentUserId() }
  setRecordingState(IDLE)
  events.emit('interrupted', info)
  return true
}

function addUpPauses(time: PausedTime, isPaused: boolean): PausedTime {
  if (isPaused) return { pausedAt: Date.now(), ...time }
  return time.pausedAt === undefined ? time : { pausedMs: (time.pausedMs ?? 0) + Date.now() - time.pausedAt }
}

function setOwner(page: ShellPage | null): void {
  owner?.stopWatching()
  owner = page && { page, stopWatching: watchDocument(page, markRecordingInterrupted) }
}
