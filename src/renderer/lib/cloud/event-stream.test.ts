import { formatSseBlock, KEEP_ALIVE_BLOCK } from '@shared/cloud/event-stream'
import { chunk, DONE, eventStream } from '@test/pages/event-streams'
import { type CloudAnswer, fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { expect, onTestFinished, test, vi } from 'vitest'
import { postForText, STREAM_SILENCE_LIMIT_MS } from './event-stream'
import { apiPath } from './path'

async function startStream(answer: CloudAnswer, signal?: AbortSignal) {
  fakeCloud().answer('POST /stream', answer)
  await storeSession()
  const pieces: string[] = []
  return { pieces, result: postForText(apiPath`/stream`, {}, { signal, onChunk: (piece) => pieces.push(piece) }) }
}

test.each(['\n', '\r\n'])(
  'a stream that is split at every byte gives whole pieces, with %j as the line end',
  async (end) => {
    const text =
      KEEP_ALIVE_BLOCK + chunk('予算 ') + formatSseBlock('other', {}) + chunk('🦓\n\nتم') + DONE + chunk('late')
    const { pieces, result } = await startStream(eventStream(text.replaceAll('\n', end)))
    expect(await result).toEqual({ text: '予算 🦓\n\nتم', model: 'small' })
    expect(pieces).toEqual(['予算 ', '🦓\n\nتم'])
  },
)

test.each([
  { name: 'ends without done', answer: eventStream(chunk('a')), code: 'STREAM_CUT' },
  {
    name: 'breaks inside an event',
    answer: eventStream(`${chunk('a')}event: chunk\ndata: {"te`, 'break'),
    code: 'STREAM_CUT',
  },
  {
    name: 'has an unreadable piece',
    answer: eventStream(`${chunk('a')}event: chunk\ndata: {\n\n${DONE}`),
    code: 'STREAM_CUT',
  },
  {
    name: 'reports an error',
    answer: eventStream(chunk('a') + formatSseBlock('error', { message: 'No' }) + DONE),
    code: 'STREAM_FAILED',
  },
  { name: 'is refused', answer: json({ error: 'No', code: 'REFUSED' }, 409), code: 'REFUSED', pieces: [] },
  { name: 'is a web page', answer: eventStream('<html>Sign in\n\n</html>'), code: 'STREAM_CUT', pieces: [] },
])('a stream that $name is a failure', async ({ answer, code, pieces = ['a'] }) => {
  const stream = await startStream(answer)
  await expect(stream.result).rejects.toMatchObject({ code })
  expect(stream.pieces).toEqual(pieces)
})

test('an abort ends the request with its own reason', async () => {
  const caller = new AbortController()
  const { pieces, result } = await startStream(eventStream(chunk('a'), 'hang'), caller.signal)
  await expect.poll(() => pieces).toEqual(['a'])
  caller.abort('stopped')
  await expect(result).rejects.toBe('stopped')
})

test('gives up after a minute without a byte, however long the stream has run', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { readable, writable } = new TextEncoderStream()
  const service = writable.getWriter()
  const { pieces, result } = await startStream(
    ({ signal }) => new Response(readable.pipeThrough(new TransformStream(), { signal })),
  )
  for (const piece of ['a', 'b', 'c']) {
    await service.write(chunk(piece))
    await vi.waitUntil(() => pieces.includes(piece), { timeout: 30_000, interval: 1 })
    vi.advanceTimersByTime(STREAM_SILENCE_LIMIT_MS * 0.6)
  }
  vi.advanceTimersByTime(STREAM_SILENCE_LIMIT_MS * 0.4)
  await expect(result).rejects.toMatchObject({ code: 'TIMEOUT' })
})
