/** A voice is described by a vector. Its direction counts, its length does not. */

export type Vector = readonly number[]

/** Near 1 for the same voice, near 0 for unrelated ones. */
export function cosineSimilarity(a: Vector, b: Vector): number {
  const lengths = Math.sqrt(dot(a, a) * dot(b, b))
  return lengths > 0 ? dot(a, b) / lengths : 0
}

/** Null for a vector without a direction. */
export function unitVector(vector: Vector): number[] | null {
  const length = Math.sqrt(dot(vector, vector))
  return length > 0 && Number.isFinite(length) ? vector.map((value) => value / length) : null
}

/** The mean direction as a unit vector, or null. Vectors of another dimension than the first are skipped. */
export function weightedCentroid(vectors: readonly { v: Vector; weight: number }[]): number[] | null {
  const weighted = vectors.filter(({ v, weight }) => v.length > 0 && weight > 0)
  let sum = weighted[0]?.v.map(() => 0) ?? []
  for (const { v, weight } of weighted) {
    const unit = v.length === sum.length ? unitVector(v) : null
    if (unit) sum = sum.map((value, index) => value + (unit[index] ?? 0) * weight)
  }
  return unitVector(sum)
}

function dot(a: Vector, b: Vector): number {
  let sum = 0
  for (let index = 0; index < a.length; index++) sum += (a[index] ?? 0) * (b[index] ?? 0)
  return sum
}

/** As a database keeps it: 32-bit numbers, the lowest byte first. */
export function encodeVector(vector: Vector): Buffer {
  const bytes = Buffer.alloc(vector.length * 4)
  for (const [index, value] of vector.entries()) bytes.writeFloatLE(value, index * 4)
  return bytes
}

export function decodeVector(bytes: Uint8Array): number[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Array.from({ length: bytes.byteLength >> 2 }, (_, index) => view.getFloat32(index * 4, true))
}
