import type { CaptionSettings, LiveCaptionFrame } from '@shared/captions/frame'
import { oneWay, push, request } from '../operations'

export interface LiveCaptionsState {
  /** A recording is publishing captions. */
  available: boolean
  open: boolean
}

export const liveCaptions = {
  publish: oneWay<(source: string, frame: LiveCaptionFrame | null) => void>('live-captions:publish'),
  toggle:
    request<() => { ok: true; open: boolean } | { ok: false; reason: 'not-live' | 'failed' }>('live-captions:toggle'),
  getState: request<() => LiveCaptionsState>('live-captions:get-state'),
  onState: push.disposer<[state: LiveCaptionsState]>('live-captions:state'),
  onFailed: push.disposer<[event: string]>('live-captions:failed'),

  getSettings: request<() => CaptionSettings>('live-captions:get-settings'),
  setSettings: oneWay<(settings: CaptionSettings) => void>('live-captions:set-settings'),
  /** Another window has changed them. */
  onSettings: push.disposer<[settings: CaptionSettings]>('live-captions:settings'),
  /** To the window that records: it comes forward, and asks somebody whether their voice may be kept. */
  onRememberVoice: push.disposer<[]>('live-captions:remember-voice-asked'),

  // The captions window's own
  getFrame: request<() => LiveCaptionFrame | null>('live-captions:get-frame'),
  /** Down and to the right, or with `fromEdge` away from the nearest edge of the screen, so that there is room. */
  resize: oneWay<(size: { width: number; height: number; fromEdge?: boolean }) => void>('live-captions:resize'),
  close: oneWay<() => void>('live-captions:close'),
  rememberVoice: oneWay<() => void>('live-captions:remember-voice'),
  onFrame: push.disposer<[frame: LiveCaptionFrame | null]>('live-captions:frame'),
  /** Whether the pointer is over the window. */
  onHover: push.disposer<[isOver: boolean]>('live-captions:hover'),
}
