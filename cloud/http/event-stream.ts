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
  return keepStreaming(c, keepAliveMs, async (sendBlock, signal) => {
    try {
      const done = await write((text) => sendBlock(formatSseBlock('chunk', { text })), signal)
      sendBlock(formatSseBlock('done', done))
    } catch (error) {
      sendBlock(formatSseBlock('error', describeFailure(error, c)))
    }
  })
}

/** Replies with events that have no name. The last one is what `write` returns, or has the `type` of an error. */
export function streamEvents<Event extends object>(
  c: Context,
  write: (send: (event: Event) => void, signal: AbortSignal) => Promise<Event>,
): Response {
  return keepStreaming(c, KEEP_ALIVE_MS, async (sendBlock, signal) => {
    const send = (event: object) => sendBlock(`data: ${JSON.stringify(event)}\n\n`)
    try {
      send(await write(send, signal))
    } catch (error) {
      send({ type: 'error', error: describeFailure(error, c).message })
    }
  })
}

function keepStreaming(
  c: Context,
  keepAliveMs: number,
  write: (sendBlock: (block: string) => void, signal: AbortSignal) => Promise<void>,
): Response {
  c.header('Content-Type', 'text/event-stream')
  return stream(c, async (reply) => {
    let sent: Promise<unknown> = Promise.resolve()
    const sendBlock = (block: string) => {
      sent = reply.write(block)
    }
    const keepAlive = setInterval(() => sendBlock(KEEP_ALIVE_BLOCK), keepAliveMs)
    try {
      await write(sendBlock, c.req.raw.signal)
      await sent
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
