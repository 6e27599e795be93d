/** What the main thread and the thread with the message loop send each other. */

/** The thread's first message. All others are calls, which it reads when its window gets `CALLS_WAITING`. */
export const START = 'start'
export const CALLS_WAITING = 0x8002

export interface Call {
  id: number
  name: string
  args: unknown[]
}

export type FromThread =
  | { window: number }
  | { event: string; args: unknown[] }
  | { id: number; value: unknown }
  | { id: number; error: unknown }
