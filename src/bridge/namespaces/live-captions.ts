import type { CaptionSettings, LiveCaptionFrame } from '@shared/captions/frame'
import { planned, push } from '../operations'

export interface LiveCaptionsState {
  /** A recording is publishing captions. */
  available: boolean
  open: boolean
}

export const liveCaptions = {
  publish: planned.oneWay<(source: string, frame: LiveCaptionFrame | null) => void>('live-captions:publish'),
  toggle:
    planned.request<() => { ok: true; open: boolean } | { ok: false; reason: 'not-live' | 'failed' }>(
      'live-captions:toggle',
    ),
  getState: planned.request<() => LiveCaptionsState>('live-captions:get-state'),
  onState: push.disposer<[state: LiveCaptionsState]>('live-captions:state'),
  onFailed: push.disposer<[event: string]>('live-captions:failed'),

  // The captions window's own
  getFrame: planned.request<() => LiveCaptionFrame | null>('live-captions:get-frame'),
  getSettings: planned.request<() => CaptionSettings>('live-captions:get-settings'),
  setSettings: planned.oneWay<(settings: CaptionSettings) => void>('live-captions:set-settings'),
  resize: planned.oneWay<(size: { width: number; height: number }) => void>('live-captions:resize'),
  close: planned.oneWay<() => void>('live-captions:close'),
  onFrame: push.disposer<[frame: LiveCaptionFrame | null]>('live-captions:frame'),
  /** Whether the pointer is over the window. */
  onHover: push.disposer<[isOver: boolean]>('live-captions:hover'),
}
