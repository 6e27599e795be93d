/** Writes the GGUF format of llama.cpp. The numbers 4 to 9 are its names for the types of values. */

/** @typedef {{ name: string, dimensions: number[], isHalfPrecision: boolean, data: Buffer }} Tensor */

const ALIGNMENT = 32

const u32 = (/** @type {number} */ value) => Buffer.from(Uint32Array.of(value).buffer)
const u64 = (/** @type {number} */ value) => Buffer.from(BigUint64Array.of(BigInt(value)).buffer)
const f32 = (/** @type {number} */ value) => Buffer.from(Float32Array.of(value).buffer)
const text = (/** @type {string} */ value) => Buffer.concat([u64(Buffer.byteLength(value)), Buffer.from(value)])
const list = (/** @type {number} */ type, /** @type {Buffer[]} */ items) => [
  u32(9),
  u32(type),
  u64(items.length),
  ...items,
]
const padding = (/** @type {number} */ length) => Buffer.alloc((ALIGNMENT - (length % ALIGNMENT)) % ALIGNMENT)

export const whole = (/** @type {number} */ value) => [u32(4), u32(value)]
export const real = (/** @type {number} */ value) => [u32(6), f32(value)]
export const flag = (/** @type {boolean} */ value) => [u32(7), Buffer.of(Number(value))]
export const string = (/** @type {string} */ value) => [u32(8), text(value)]
export const wholes = (/** @type {number[]} */ values) => list(5, values.map(u32))
export const reals = (/** @type {number[]} */ values) => list(6, values.map(f32))
export const strings = (/** @type {string[]} */ values) => list(8, values.map(text))

/**
 * @param {Record<string, Buffer[]>} settings
 * @param {Tensor[]} tensors
 */
export function encodeGguf(settings, tensors) {
  const head = [Buffer.from('GGUF'), u32(3), u64(tensors.length), u64(Object.keys(settings).length)]
  /** @type {Buffer[]} */
  const entries = Object.entries(settings).flatMap(([key, value]) => [text(key), ...value])
  let offset = 0
  for (const { name, dimensions, isHalfPrecision, data } of tensors) {
    entries.push(text(name), u32(dimensions.length), ...dimensions.map(u64), u32(Number(isHalfPrecision)), u64(offset))
    offset += data.length + padding(data.length).length
  }
  const start = Buffer.concat([...head, ...entries])
  return Buffer.concat([start, padding(start.length), ...tensors.flatMap(({ data }) => [data, padding(data.length)])])
}
