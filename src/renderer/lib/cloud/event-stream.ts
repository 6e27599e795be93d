/** Requests whose reply is a stream of events. */
import { parseSseBlocks, type StreamEvent } from '@shared/cloud/event-stream'
import { isRecord, parseJson, textOr } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { APIError, fetchWithAuth } from './client'

export const STREAM_SILENCE_LIMIT_MS = MINUTE

interface StreamOptions {
  signal?: AbortSignal
  parse?: typeof parseSseBlocks
}

interface StreamedText {
  text: string
  model: string
}

/**
 * Posts `body` and yields each event as it arrives. Throws the signal's reason after an abort, and else an `APIError`:
 * that of a refusal, `TIMEOUT` when no byte came for too long, or `STREAM_CUT`.
 */
export async function* postForEvents(
  endpoint: string,
  body: object,
  { signal, parse = parseSseBlocks }: StreamOptions = {},
): AsyncGenerator<StreamEvent> {
  const connection = new AbortController()
  const ended = signal ? AbortSignal.any([signal, connection.signal]) : connection.signal
  const giveUp = () => connection.abort(new APIError('The service stopped answering (timeout)', 0, 'TIMEOUT'))
  let timer = setTimeout(giveUp, STREAM_SILENCE_LIMIT_MS)
  try {
    const headers = { Accept: 'text/event-stream' }
    const reply = await fetchWithAuth(endpoint, { method: 'POST', headers, body: JSON.stringify(body), signal: ended })
    let unfinished = ''
    for await (const text of readText(reply)) {
      clearTimeout(timer)
      timer = setTimeout(giveUp, STREAM_SILENCE_LIMIT_MS)
      const { events, rest } = parse(unfinished + text)
      unfinished = rest
      for (const event of events) {
        ended.throwIfAborted()
        yield event
      }
    }
    // The last line may have no end.
    yield* parse(`${unfinished}\n`).events
  } catch (error) {
    throw ended.aborted ? ended.reason : error
  } finally {
    clearTimeout(timer)
    connection.abort()
  }
}

/**
 * Asks for a text that arrives while a model writes it, and resolves only when all of it came. Rejects as
 * `postForEvents` throws; a failure that the service reports in the stream has its code, or `STREAM_FAILED`.
 */
export async function postForText(
  endpoint: string,
  body: object,
  { onChunk, ...options }: StreamOptions & { onChunk?(piece: string): void } = {},
): Promise<StreamedText> {
  let text = ''
  for await (const { event, data } of postForEvents(endpoint, body, options)) {
    const parsed = parseJson(data)
    const fields = isRecord(parsed) ? parsed : {}
    if (event === 'done') return { text, model: textOr(fields.model, '') }
    if (event === 'error') {
      throw new APIError(textOr(fields.message, 'The answer failed'), 200, textOr(fields.code, 'STREAM_FAILED'))
    }
    if (event !== 'chunk') continue
    // Going on without this piece would give a text that looks whole and is not.
    if (typeof fields.text !== 'string') throw streamCut()
    text += fields.text
    onChunk?.(fields.text)
  }
  throw streamCut()
}

/** Yields once for each read. A letter whose bytes are split between two reads comes whole with the second. */
async function* readText({ body }: Response): AsyncGenerator<string> {
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  while (reader) {
    const { done, value } = await reader.read().catch(() => Promise.reject(streamCut()))
    if (done) return
    yield decoder.decode(value, { stream: true })
  }
}

function streamCut(): APIError {
  return new APIError('Network error: the connection broke before the answer was complete', 0, 'STREAM_CUT')
}
