import type { Load } from './load-meter'

/** What a test and the controlled main process say to each other. */
export type Order =
  | { type: 'push'; channel: string; payload: unknown[] }
  | { type: 'stand-in'; channel: string }
  | { type: 'answer'; callId: number; value?: unknown; error?: string }
  | { type: 'open-window'; hash: string }
  | { type: 'open-notes-panel' }
  | { type: 'play-windows' }
  | { type: 'start-load-meter' | 'stop-load-meter' | 'collect-garbage' }

export type Report =
  | { type: 'started' }
  | { type: 'done' }
  | { type: 'load'; load: Load }
  | { type: 'call'; callId: number; channel: string; args: unknown[] }
