/**
 * Whether something is recording, in any window. Work that only has to stay out of the speech engine's way asks
 * `offline/activity` instead, for which a recording that the cloud listens to doesn't count.
 */
import type { FinalizingState } from '@bridge/namespaces/tray'
import { watchDocument } from '@main/window/document-loss'
import { Emitter, type Unsubscribe } from '@shared/events'
import type { ShellPage } from '@shell/api'
import { getRecordingState, onRecordingInterrupted, onRecordingStateChanged } from './state'
import { hasUnsavedSound } from './unsaved-sound'

const events = new Emitter<{ changed: [] }>()
let trayFlag = false
let finalizing: FinalizingState = { active: false, percent: 0 }
let stopWatchingSaver: Unsubscribe | undefined
let stopWatchingRecorder: Unsubscribe | undefined

onRecordingStateChanged(() => events.emit('changed'))
onRecordingInterrupted(() => setTrayRecordingFlag(false))

/**
 * Either source counts. A start that fails in one window clears the flag while another window records, and after Stop a
 * page still captures for a moment, which only its flag tells.
 */
export function isRecording(): boolean {
  return trayFlag || getRecordingState().kind !== 'none'
}

/** Whether a restart would also cut off a save, or lose sound that only a page has. */
export function isBusy(): boolean {
  return isRecording() || finalizing.active || hasUnsavedSound()
}

/** A page that reloads or dies never clears the flag it set. */
export function setTrayRecordingFlag(recording: boolean, recorder?: ShellPage): void {
  stopWatchingRecorder?.()
  stopWatchingRecorder = recording && recorder ? watchDocument(recorder, () => setTrayRecordingFlag(false)) : undefined
  trayFlag = recording
  events.emit('changed')
}

/** Whether a finished meeting is still being saved, and how far that is. */
export function getFinalizingState(): FinalizingState {
  return finalizing
}

/** A save dies with the page that runs it, which then never reports its end. */
export function setFinalizingState(
  { active, percent }: { active: boolean; percent?: number },
  saver?: ShellPage,
): void {
  stopWatchingSaver?.()
  stopWatchingSaver = active && saver ? watchDocument(saver, () => setFinalizingState({ active: false })) : undefined
  finalizing = { active, percent: Math.min(100, Math.max(0, Math.round(Number(percent) || 0))) }
  events.emit('changed')
}

/** After every report of the flag, the recording state or the saving, also when it says nothing new. */
export function onRecordingActivityChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}
