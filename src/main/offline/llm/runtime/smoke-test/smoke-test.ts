/** A digest proves that a download is the published file. This proves that it is a model of the promised kind. */
import { existsSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { MIN_QWEN3_CONTEXT_SIZE, processorBackend } from '../service/load-settings'
import { LlmWorkerClient } from '../service/worker-client'

/**
 * The head checks see only this much of a file, so their cost does not grow with the size of the
 * model.
 */
const HEAD_BYTES = 4096

/**
 * The bytes `lmgg` on disk, read as a little-endian number.
 */
const WHISPER_MAGIC = 0x67676d6c
/**
 * The last field that is read starts at offset 40 and takes 4 bytes.
 */
const WHISPER_HEADER_BYTES = 44
/**
 * Field 1 as a varint in the protocol buffer wire format: (1 << 3) | 0.
 */
const ONNX_IR_VERSION_TAG = 0x08
/** Producer name, producer version and domain. */
const ONNX_SECOND_TAGS = [0x12, 0x1a, 0x22]
const TOKEN_LINES_CHECKED = 8

/**
 * Marks a refusal by the checks in this module. Errors from opening the file or from loading a
 * language model pass through as they are.
 */
export class ModelSmokeTestError extends Error {
  override name = 'ModelSmokeTestError'
}

/** Rejects when the file does not pass. `signal` ends the load of a language model. */
export async function smokeTestModel(path: string, kind: string, signal?: AbortSignal): Promise<void> {
  if (!existsSync(path)) throw new ModelSmokeTestError(`model file missing at smoke-test time: ${path}`)
  // A good head does not show that the weights load, so this kind gets a real load in place of a
  // head check.
  if (kind === 'llm') return loadOnce(path, signal)
  // The check is picked before the head is read, so an unknown kind is refused without opening the
  // file.
  const problem = pickHeadCheck(path, kind)(await readHead(path))
  if (problem) throw new ModelSmokeTestError(problem)
}

function pickHeadCheck(path: string, kind: string): (head: Buffer) => string | null {
  switch (kind) {
    case 'transcription':
      return findWhisperProblem
    case 'diarization':
      return findOnnxProblem
    case 'speech-llm':
      return findGgufProblem
    case 'streaming-asr':
      // This kind comes as several files, so the name decides: `tokens.TXT.part` is checked as a
      // token list, `encoder.onnx.part` as ONNX.
      return /\.txt(\.part)?$/i.test(path) ? findTokenListProblem : findOnnxProblem
    default:
      throw new ModelSmokeTestError(`no smoke test defined for model kind '${kind}'`)
  }
}

async function readHead(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
    // A short file fills only part of the buffer. Without the cut, the checks would take the zeros
    // after it for content and miss a truncated header.
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/** In a worker of its own and on the processor, so that a model in use keeps the graphics card. */
async function loadOnce(modelPath: string, signal?: AbortSignal) {
  // A signal that has already fired sends no further event, so the listener alone would miss it.
  signal?.throwIfAborted()
  const client = new LlmWorkerClient()
  // Disposing the client is what makes a running load reject, with the reason of the signal.
  const cancel = () => void client.dispose(signal?.reason)
  signal?.addEventListener('abort', cancel)
  try {
    await client.load({
      modelPath,
      backend: processorBackend(),
      gpuLayers: { kind: 'cpu' },
      threadCount: 1,
      useMmap: true,
      contextBudget: { kind: 'fixed', size: MIN_QWEN3_CONTEXT_SIZE },
      fitContextSize: MIN_QWEN3_CONTEXT_SIZE,
      warmupEnabled: false,
    })
  } finally {
    signal?.removeEventListener('abort', cancel)
    // Runs after success, failure and cancel alike, so the client is never left behind. After a
    // cancel it is the second call.
    await client.dispose()
  }
}

/** Each of these checks that a file begins like a model of its kind, and returns what is wrong, or null. */
function findWhisperProblem(head: Buffer): string | null {
  // Has to come first, because the reads below throw when an offset lies past the end of the
  // buffer.
  if (head.length < WHISPER_HEADER_BYTES) return `whisper model header truncated (${head.length} bytes readable)`
  const magic = head.readUInt32LE(0)
  if (magic !== WHISPER_MAGIC) return `not a whisper GGML model (magic ${hex(magic)}, expected ${hex(WHISPER_MAGIC)})`

  const vocabulary = head.readInt32LE(4)
  const audioContext = head.readInt32LE(8)
  const audioDims = [12, 16, 20].map((offset) => head.readInt32LE(offset))
  const mels = head.readInt32LE(40)
  const implausible = 'whisper header implausible:'
  if (audioContext !== 1500) return `${implausible} n_audio_ctx=${audioContext}, expected 1500`
  if (mels !== 80 && mels !== 128) return `${implausible} n_mels=${mels}, expected 80 or 128`
  // Whisper vocabularies differ by an entry or two (51864 to 51866), hence a range and not one
  // number.
  if (vocabulary < 51_000 || vocabulary > 52_000) return `${implausible} n_vocab=${vocabulary}, expected ~51.8k`
  // These vary with the size of the model, so only zero and negative values are ruled out.
  if (audioDims.some((size) => size <= 0)) return `${implausible} audio dims ${audioDims.join('/')}`
  return null
}

function findGgufProblem(head: Buffer): string | null {
  if (head.length < 8) return `GGUF header truncated (${head.length} bytes readable)`
  // Latin-1 gives one character for each byte, so any content can be shown in the message: a web
  // page appears as `<!DO`.
  const magic = head.toString('latin1', 0, 4)
  if (magic !== 'GGUF') return `not a GGUF file (magic ${JSON.stringify(magic)})`
  const version = head.readUInt32LE(4)
  return version === 2 || version === 3 ? null : `unsupported GGUF version ${version}`
}

function findOnnxProblem(head: Buffer): string | null {
  if (head.length < 4) return `ONNX header truncated (${head.length} bytes readable)`
  const [firstTag = 0, irVersion = 0, secondTag = 0] = head
  if (firstTag !== ONNX_IR_VERSION_TAG) {
    return `not an ONNX ModelProto (first byte ${hex(firstTag)}, expected 0x08 for the ir_version varint tag)`
  }
  // A varint fits in one byte only up to 127. With a larger first byte the number would go on, and
  // the third byte would not be the next tag.
  if (irVersion === 0 || irVersion > 127) return `ONNX ir_version implausible (${hex(irVersion)})`
  if (ONNX_SECOND_TAGS.includes(secondTag)) return null
  return `ONNX header implausible: expected producer/graph field after ir_version, got tag ${hex(secondTag)}`
}

/**
 * Each of the first 8 lines that are not empty must hold a symbol, white space and a number, and
 * the first number must be 0. The order of later ids is not checked. Stopping after 8 lines also
 * keeps out a line that the end of the head cuts in two, unless the lines are very long.
 */
function findTokenListProblem(head: Buffer): string | null {
  const lines = head.toString('utf8').split(/\r?\n/).filter(Boolean).slice(0, TOKEN_LINES_CHECKED)
  if (lines.length < 2) return `token list too short (${lines.length} lines readable)`
  const ids = lines.map((line) => /^\S+\s+(\d+)$/.exec(line)?.[1])
  if (ids[0] === '0' && !ids.includes(undefined)) return null
  return 'not a token list: expected "<symbol> <id>" lines starting at id 0'
}

function hex(value: number): string {
  return `0x${value.toString(16)}`
}
