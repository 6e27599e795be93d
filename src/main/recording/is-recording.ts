/** The one answer to "is something recording?" for quit, close, reload, updates and the tray. */
import { Emitter, type Unsubscribe } from '@shared/events'
import { getRecordingState, onRecordingStateChanged } from './state'

/** A finished meeting that is still being saved. */
export interface FinalizingState {
  active: boolean
  /** A whole number from 0 to 100. */
  percent: number
}

const events = new Emitter<{ changed: [] }>()
let trayFlag = false
let finalizing: FinalizingState = { active: false, percent: 0 }

onRecordingStateChanged(() => events.emit('changed'))

/** Either source counts: a start that fails in one window lowers the flag while another window records. */
export function isRecording(): boolean {
  return trayFlag || getRecordingState().kind !== 'none'
}

export function isBusy(): boolean {
  return isRecording() || finalizing.active
}

export function getTrayRecordingFlag(): boolean {
  return trayFlag
}

export function setTrayRecordingFlag(recording: boolean): void {
  trayFlag = recording
  events.emit('changed')
}

export function getFinalizingState(): FinalizingState {
  return finalizing
}

export function setFinalizingState({ active, percent }: { active: boolean; percent?: number }): void {
  finalizing = { active, percent: Math.min(100, Math.max(0, Math.round(Number(percent) || 0))) }
  events.emit('changed')
}

/** A page that reloads or dies never lowers the flag it raised. Answers whether there was one to clear. */
export function resetStaleIndicator(): boolean {
  if (!trayFlag || getRecordingState().kind !== 'none') return false
  setTrayRecordingFlag(false)
  return true
}

/** After every report of the flag, the recording state or the saving, also when it says nothing new. */
export function onRecordingActivityChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}
