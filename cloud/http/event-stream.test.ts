/*
 * Checks that a silent stream still sends keep-alive blocks, and ends with the writer's result.
 */
import { EventEmitter, once } from 'node:events'
import { formatSseBlock, KEEP_ALIVE_BLOCK } from '@shared/cloud/event-stream'
import { Hono } from 'hono'
import { expect, test } from 'vitest'
import { streamText } from './event-stream'

test('shows signs of life while there is nothing to send', async () => {
  const reader = new EventEmitter()
  // Finishes only after the reader has received something, so without a keep-alive block neither
  // side would ever move on.
  const write = () => once(reader, 'read').then(() => ({ model: 'm' }))
  const reply = await new Hono().get('/', (c) => streamText(c, write, 1)).request('/')
  let received = ''
  for await (const text of reply.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    received += text
    reader.emit('read')
  }
  expect(received.startsWith(KEEP_ALIVE_BLOCK)).toBe(true)
  expect(received).toContain(formatSseBlock('done', { model: 'm' }))
})
