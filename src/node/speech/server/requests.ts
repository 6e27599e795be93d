/** The HTTP side of the speech servers. Not `fetch`, whose first use blocks the event loop while it loads. */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { type IncomingMessage, type RequestOptions, request } from 'node:http'
import { createServer } from 'node:net'
import { text as readText } from 'node:stream/consumers'
import { AppError } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'
import { buildInferenceFormFields } from './arguments'

export const SERVER_HOST = '127.0.0.1'

const HEALTH_PROBE_TIMEOUT_MS = 2 * SECOND
const ERROR_EXCERPT_CHARS = 200

export interface ServerAddress {
  port: number
  /** Before every path. Secret: any web page can reach the port, and the server would load whatever file a page names. */
  requestPath: string
}

export async function pickAddress(): Promise<ServerAddress> {
  return { port: await pickEphemeralPort(), requestPath: `/${randomUUID()}` }
}

async function pickEphemeralPort(): Promise<number> {
  const probe = createServer().unref().listen(0, SERVER_HOST)
  await once(probe, 'listening')
  const address = probe.address()
  await new Promise((resolve) => probe.close(resolve))
  if (!address || typeof address === 'string') throw new Error('could not resolve ephemeral port')
  return address.port
}

/** Strict, because another program may have taken the port, and must not get the meeting's sound. */
export async function isHealthy({ port, requestPath }: ServerAddress): Promise<boolean> {
  const signal = AbortSignal.timeout(HEALTH_PROBE_TIMEOUT_MS)
  const answer = await sendToServer({ port, path: `${requestPath}/health`, signal }).catch(() => null)
  const body = answer?.status === 200 ? parseJson(answer.text) : null
  return isRecord(body) && body.status === 'ok'
}

/** Returns the verbose JSON. The server stops decoding when `signal` drops the request. */
export async function postWindow(address: ServerAddress, wav: Uint8Array, language: string, signal: AbortSignal) {
  const boundary = randomUUID()
  const partHeader = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"`
  const fields = buildInferenceFormFields(language).map(([name, value]) => `${partHeader(name)}\r\n\r\n${value}\r\n`)
  const form = Buffer.concat([
    Buffer.from(`${partHeader('file')}; filename="window.wav"\r\nContent-Type: audio/wav\r\n\r\n`),
    wav,
    Buffer.from(`\r\n${fields.join('')}--${boundary}--\r\n`),
  ])
  const headers = { 'Content-Type': `multipart/form-data; boundary=${boundary}` }
  const options = { port: address.port, path: `${address.requestPath}/inference`, method: 'POST', headers, signal }
  const { status, text } = await sendToServer(options, form).catch((cause: unknown) => {
    throw new AppError('NETWORK_ERROR', `whisper-server request failed -- ${cause}`, { cause })
  })
  // Read as an answer, a failure would pass for silence.
  const body = parseJson(text)
  if (status === 200 && !(isRecord(body) && body.error)) return text
  throw new AppError('ENGINE_FAILED', `whisper-server answered ${status}: ${text.slice(0, ERROR_EXCERPT_CHARS)}`)
}

export async function sendToServer(
  options: RequestOptions,
  body?: Uint8Array | string,
): Promise<{ status?: number; text: string }> {
  const reply = await new Promise<IncomingMessage>((resolve, reject) => {
    request({ ...options, host: SERVER_HOST, agent: false }, resolve)
      .on('error', reject)
      .end(body)
  })
  return { status: reply.statusCode, text: await readText(reply) }
}
