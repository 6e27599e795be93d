import { desktop, logFailure } from '@renderer/lib/desktop'
import { AppError } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { answerWithin } from '@shared/time/time-limit'
import { LOG_TAG } from './log-tag'

/** The engine takes up to ten seconds for the sound that it has not decoded yet. */
export const ENGINE_STOP_LIMIT_MS = 10.5 * SECOND

export interface EngineOptions {
  sttModelId: string
  /** Absent or `auto` to detect it. */
  language?: string | null
}

/** One session of the speech engine in the main process. */
export class EngineSession {
  #state: 'idle' | 'starting' | 'running' = 'idle'

  constructor(private readonly sessionId: string) {}

  /** Rejects with the engine's code when it refuses. */
  async start({ sttModelId, language }: EngineOptions): Promise<void> {
    this.#state = 'starting'
    const reply = await desktop.offline.streaming.start({ sessionId: this.sessionId, sttModelId, language })
    if (!reply.ok) throw new AppError(reply.code, `${reply.code}: ${reply.error}`)
    if (this.#state === 'starting') this.#state = 'running'
  }

  send(frame: Int16Array): void {
    if (this.#state !== 'running') return
    const pcm = new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength)
    // An engine that is gone says so in its error event.
    desktop.offline.streaming.sendPcm({ sessionId: this.sessionId, pcm }).catch(() => {})
  }

  /** Resolves after the last turn, or with null when the engine did not get that far. Never rejects. */
  async stop(): Promise<{ language?: string } | null> {
    if (this.#state === 'running') {
      const stopping = desktop.offline.streaming.stop({ sessionId: this.sessionId })
      const reply = await answerWithin(stopping, ENGINE_STOP_LIMIT_MS)
      if (reply?.ok) return reply
      console.warn(`${LOG_TAG} the engine did not stop:`, reply?.error ?? 'no answer')
    }
    this.cancel()
    return null
  }

  /** Also abandons a start that is under way. */
  cancel(): void {
    if (this.#state === 'idle') return
    this.#state = 'idle'
    desktop.offline.streaming
      .cancel({ sessionId: this.sessionId })
      .catch(logFailure(`${LOG_TAG} could not cancel the engine's session:`))
  }
}
