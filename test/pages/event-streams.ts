import { formatSseBlock } from '@shared/cloud/event-stream'
import type { CloudAnswer } from './fake-cloud'

export const chunk = (text: string) => formatSseBlock('chunk', { text })
export const DONE = formatSseBlock('done', { model: 'small' })

/** A reply that arrives one byte at a time. Then it ends, its connection breaks, or it stays open until it is aborted. */
export function eventStream(text: string, ending: 'close' | 'break' | 'hang' = 'close'): CloudAnswer {
  return ({ signal }) => {
    const bytes = [...new TextEncoder().encode(text)]
    const body = new ReadableStream({
      start: (stream) => signal.addEventListener('abort', () => stream.error(signal.reason)),
      pull(stream) {
        if (bytes.length > 0) stream.enqueue(Uint8Array.from(bytes.splice(0, 1)))
        else if (ending === 'close') stream.close()
        else if (ending === 'break') stream.error(new TypeError('network error'))
      },
    })
    return new Response(body)
  }
}
