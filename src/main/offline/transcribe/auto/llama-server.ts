/** Runs the speech model in llama-server, which is started for one file. */
import { runEngineProgram } from '@main/offline/engine/run-engine'
import type { RunOptions } from '@node/processes/run'
import { pickAddress, SERVER_HOST, sendToServer } from '@node/speech/server/requests'
import { ServerProcess } from '@node/speech/server/server-process'
import { AppError, errorMessage } from '@shared/errors'
import { parseJsonAs } from '@shared/schemas'
import { MINUTE } from '@shared/time/durations'
import * as z from 'zod'
import { modelLanguageName, parseQwenAsrOutput } from './languages'

export interface LlamaServerOptions {
  serverPath: string
  modelPath: string
  mmprojPath: string
  gpu: boolean
  threads?: number
}

export interface ChunkAnswer {
  text: string
  language: string | null
  /** The model ran into its token limit. */
  truncated: boolean
}

/** The server can't start, has died or hangs. */
export class LlamaServerUnavailableError extends AppError {
  override name = 'LlamaServerUnavailableError'

  constructor(message: string, options?: ErrorOptions) {
    super('ENGINE_FAILED', message, options)
  }
}

/** A model of 2 GB on a slow disk. */
const START_TIMEOUT_MS = 2 * MINUTE
const CHUNK_TIMEOUT_MS = 5 * MINUTE
/** Half a minute of fast speech takes about 300. */
const MAX_TOKENS = 800

const answerSchema = z.object({
  choices: z.tuple(
    [z.object({ message: z.object({ content: z.string() }), finish_reason: z.string().nullish() })],
    z.any(),
  ),
})

export class LlamaServerClient {
  #server: ServerProcess | null = null

  constructor(private readonly options: LlamaServerOptions) {}

  /** Resolves when the model is loaded. Replaces a server that has died. */
  async start(): Promise<void> {
    await this.stop()
    try {
      const address = await pickAddress()
      // Its arguments are visible to every program on the computer, and any web page can reach the port.
      const env = { ...process.env, LLAMA_ARG_API_PREFIX: address.requestPath }
      const run = (path: string, args: string[], options: RunOptions) =>
        runEngineProgram(path, args, { ...options, env })
      const args = buildLlamaServerArgs(this.options, address.port)
      this.#server = new ServerProcess(run, this.options.serverPath, args, address, 'llama-server')
      await this.#server.waitUntilReady(START_TIMEOUT_MS)
    } catch (cause) {
      throw new LlamaServerUnavailableError(errorMessage(cause), { cause })
    }
  }

  /** `language` is a hint; without it the model finds out by itself. */
  async transcribe(wav: Uint8Array, language: string | null): Promise<ChunkAnswer> {
    const server = this.#server
    if (!server?.isRunning) throw new LlamaServerUnavailableError('llama-server is not running')
    const { port, requestPath } = server.address
    const { status, text } = await sendToServer(
      {
        port,
        path: `${requestPath}/v1/chat/completions`,
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        signal: AbortSignal.timeout(CHUNK_TIMEOUT_MS),
      },
      JSON.stringify(buildRequest(wav, language)),
    ).catch(async (cause: unknown) => {
      await this.stop()
      throw new LlamaServerUnavailableError(`llama-server gave no answer: ${errorMessage(cause)}`, { cause })
    })
    const answer = status === 200 ? parseJsonAs(answerSchema, text) : null
    if (!answer) throw new AppError('ENGINE_FAILED', `llama-server answered ${status}: ${text.slice(0, 200)}`)
    const [{ message, finish_reason }] = answer.choices
    const heard = parseQwenAsrOutput(message.content)
    return { text: heard.text, language: heard.language ?? language, truncated: finish_reason === 'length' }
  }

  /** Ends a start and a request that are under way, too. Resolves when the program is gone. */
  async stop(): Promise<void> {
    await this.#server?.stop()
    this.#server = null
  }
}

function buildLlamaServerArgs({ modelPath, mmprojPath, gpu, threads = 4 }: LlamaServerOptions, port: number) {
  return [
    ...['-m', modelPath, '--mmproj', mmprojPath, '--host', SERVER_HOST, '--port', String(port)],
    ...['-c', '8192', '--temp', '0', '-np', '1', '--no-webui'],
    ...(gpu ? ['-ngl', '999'] : ['-ngl', '0', '--no-mmproj-offload', '-t', String(Math.max(1, threads))]),
  ]
}

/** The model goes on from the beginning of an answer, so that is how it is told the language. */
function buildRequest(wav: Uint8Array, language: string | null) {
  const audio = { type: 'input_audio', input_audio: { data: Buffer.from(wav).toString('base64'), format: 'wav' } }
  const name = language && modelLanguageName(language)
  return {
    messages: [
      { role: 'user', content: [audio] },
      ...(name ? [{ role: 'assistant', content: `language ${name}<asr_text>` }] : []),
    ],
    max_tokens: MAX_TOKENS,
    temperature: 0,
  }
}
