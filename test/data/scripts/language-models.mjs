/**
 * Small language models that give one text to any prompt.
 *
 * The vocabulary holds every line of the text as one token. Each token has a state: line 1 has 1, line 2 has 2, and
 * everything else, so also the last token of any prompt, has 0. The embedding of a token is all zeros but for a one at
 * the place of its state. The layers hold only zeros, so they change nothing. The output matrix leads from state 0 to
 * line 1, from state 1 to line 2, and from the last line to the end of the answer.
 */
import { encodeGguf, flag, real, reals, string, strings, whole, wholes } from './gguf.mjs'

/** @typedef {[text: string, type: number]} Token */

const TYPE = { normal: 1, unknown: 2, control: 3, byte: 6 }
const END_TOKEN = 2
const FEED_FORWARD_WIDTH = 64
/** 1 and 1024 in half precision; 1024 outweighs any temperature. */
const [ONE, STRONG] = [0x3c00, 0x6400]
const CHAT_TEMPLATE =
  "{% for message in messages %}{{'<|im_start|>' + message['role'] + '\\n' + message['content'] + '<|im_end|>' + '\\n'}}" +
  "{% endfor %}{% if add_generation_prompt %}{{ '<|im_start|>assistant\\n' }}{% endif %}"

/** Special tokens, the 256 bytes and the space. So every prompt is read byte by byte. @type {Token[]} */
const BASE_TOKENS = [
  ['<unk>', TYPE.unknown],
  ['<|im_start|>', TYPE.control],
  ['<|im_end|>', TYPE.control],
  ['<|endoftext|>', TYPE.control],
  ...Array.from({ length: 256 }, (_, byte) => byteToken(byte)),
  textToken(' '),
]

/**
 * Returns the bytes of a GGUF file. More layers make it read a prompt more slowly.
 * @param {string} name
 * @param {string} answer At most `width - 1` lines.
 * @param {{ layers?: number, width?: number, crashes?: boolean }} [options]
 */
export function makeLanguageModel(name, answer, { layers = 1, width = 384, crashes = false } = {}) {
  const lines = splitIntoPieces(answer).map(textToken)
  // llama.cpp aborts on a vocabulary that holds a text twice.
  if (crashes) lines.splice(-1, 1, ...lines.slice(0, 1))
  const tokens = [...BASE_TOKENS, ...lines]

  const embedding = matrix('token_embd.weight', width, tokens.length)
  const output = matrix('output.weight', width, tokens.length)
  for (const token of tokens.keys()) {
    const state = Math.max(0, token - BASE_TOKENS.length + 1)
    embedding.data.writeUInt16LE(ONE, (token * width + state) * 2)
    if (state > 0) output.data.writeUInt16LE(STRONG, (token * width + state - 1) * 2)
  }
  output.data.writeUInt16LE(STRONG, (END_TOKEN * width + lines.length) * 2)

  const layerTensors = Array.from({ length: layers }, (_, index) => emptyLayer(index, width)).flat()
  const tensors = [embedding, output, ones('output_norm.weight', width), ...layerTensors]
  return encodeGguf(describeModel(name, tokens, layers, width), tensors)
}

/**
 * A line with the breaks before it is one piece: a piece of nothing but a break would make node-llama-cpp drop the
 * pieces before it. A line that came before joins the piece above it.
 * @param {string} answer
 */
function splitIntoPieces(answer) {
  /** @type {string[]} */
  const pieces = []
  for (const line of answer.match(/\n*[^\n]+/g) ?? []) pieces.push(pieces.includes(line) ? pieces.pop() + line : line)
  return pieces
}

/**
 * @param {string} name
 * @param {Token[]} tokens
 * @param {number} layers
 * @param {number} width
 */
function describeModel(name, tokens, layers, width) {
  return {
    'general.architecture': string('llama'),
    'general.name': string(name),
    'general.license': string('cc0-1.0'),
    'llama.context_length': whole(32768),
    'llama.embedding_length': whole(width),
    'llama.block_count': whole(layers),
    'llama.feed_forward_length': whole(FEED_FORWARD_WIDTH),
    'llama.attention.head_count': whole(width / 64),
    'llama.attention.layer_norm_rms_epsilon': real(1e-5),
    'llama.rope.dimension_count': whole(64),
    'tokenizer.ggml.model': string('llama'),
    'tokenizer.ggml.tokens': strings(tokens.map(([text]) => text)),
    'tokenizer.ggml.scores': reals(tokens.map(() => 0)),
    'tokenizer.ggml.token_type': wholes(tokens.map(([, type]) => type)),
    'tokenizer.ggml.unknown_token_id': whole(0),
    'tokenizer.ggml.bos_token_id': whole(3),
    'tokenizer.ggml.eos_token_id': whole(END_TOKEN),
    'tokenizer.ggml.add_bos_token': flag(false),
    'tokenizer.ggml.add_space_prefix': flag(false),
    'tokenizer.chat_template': string(CHAT_TEMPLATE),
  }
}

/**
 * @param {number} index
 * @param {number} width
 */
function emptyLayer(index, width) {
  const name = (/** @type {string} */ part) => `blk.${index}.${part}.weight`
  return [
    ...['attn_norm', 'ffn_norm'].map((part) => ones(name(part), width)),
    ...['attn_q', 'attn_k', 'attn_v', 'attn_output'].map((part) => matrix(name(part), width, width)),
    ...['ffn_gate', 'ffn_up'].map((part) => matrix(name(part), width, FEED_FORWARD_WIDTH)),
    matrix(name('ffn_down'), FEED_FORWARD_WIDTH, width),
  ]
}

/**
 * @param {string} name
 * @param {number} columns
 * @param {number} rows
 */
function matrix(name, columns, rows) {
  return { name, dimensions: [columns, rows], isHalfPrecision: true, data: Buffer.alloc(columns * rows * 2) }
}

/**
 * @param {string} name
 * @param {number} width
 */
function ones(name, width) {
  const data = Buffer.from(new Float32Array(width).fill(1).buffer)
  return { name, dimensions: [width], isHalfPrecision: false, data }
}

/** @param {number} byte @returns {Token} */
function byteToken(byte) {
  return [`<0x${byte.toString(16).toUpperCase().padStart(2, '0')}>`, TYPE.byte]
}

/** GGUF writes the space as U+2581. @param {string} text @returns {Token} */
function textToken(text) {
  return [text.replaceAll(' ', '\u2581'), TYPE.normal]
}
