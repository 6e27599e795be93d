import { formatSseBlock, KEEP_ALIVE_BLOCK, type TextStreamEvents } from '@shared/cloud/event-stream'
import { SECOND } from '@shared/time/durations'
import type { Context } from 'hono'
import { stream } from 'hono/streaming'
import { Refusal } from './refusal'

/** Pages give up after a minute of silence, and a model may load, or serve somebody else, for longer. */
const KEEP_ALIVE_MS = 15 * SECOND

/** `signal` fires when the caller has gone. */
type WriteText<Done> = (sendChunk: (text: string) => void, signal: AbortSignal) => Promise<Done>

/** Replies with a text while it is written. The status is sent at once, so what `write` throws becomes an event. */
export function streamText<Done extends object = TextStreamEvents['done']>(
  c: Context,
  write: WriteText<Done>,
  keepAliveMs = KEEP_ALIVE_MS,
): Response {
  c.header('Content-Type', 'text/event-stream')
  return stream(c, async (reply) => {
    const send = <Name extends keyof TextStreamEvents>(
      event: Name,
      data: Name extends 'done' ? Done : TextStreamEvents[Name],
    ) => reply.write(formatSseBlock(event, data))
    const keepAlive = setInterval(() => void reply.write(KEEP_ALIVE_BLOCK), keepAliveMs)
    try {
      await send('done', await write((text) => void send('chunk', { text }), c.req.raw.signal))
    } catch (error) {
      await send('error', describeFailure(error, c))
    } finally {
      clearInterval(keepAlive)
    }
  })
}

function describeFailure(error: unknown, c: Context): TextStreamEvents['error'] {
  if (error instanceof Refusal) return { message: error.message, code: error.code }
  console.error(`[Cloud] ${c.req.method} ${c.req.path} failed:`, error)
  return { message: 'Internal server error', code: 'INTERNAL' }
}
