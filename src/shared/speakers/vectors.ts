/** A voice is described by a vector. Its direction counts, its length does not. */

export type Vector = ArrayLike<number>

/** Near 1 for the same voice, near 0 for unrelated ones. */
export function cosineSimilarity(a: Vector, b: Vector): number {
  const lengths = Math.sqrt(dot(a, a) * dot(b, b))
  return lengths > 0 ? dot(a, b) / lengths : 0
}

/** Null for a vector without a direction. */
export function unitVector(vector: Vector): number[] | null {
  const length = Math.sqrt(dot(vector, vector))
  return length > 0 && Number.isFinite(length) ? Array.from(vector, (value) => value / length) : null
}

/** The mean direction as a unit vector, or null. Vectors of another dimension than the first are skipped. */
export function weightedCentroid(vectors: readonly { v: Vector; weight: number }[]): number[] | null {
  const weighted = vectors.filter(({ v, weight }) => v.length > 0 && weight > 0)
  const sum = new Array<number>(weighted[0]?.v.length ?? 0).fill(0)
  for (const { v, weight } of weighted) {
    const unit = v.length === sum.length ? unitVector(v) : null
    if (unit) addTo(sum, unit, weight)
  }
  return unitVector(sum)
}

export function addTo(sum: number[] | Float64Array, vector: Vector, weight = 1): void {
  for (let index = 0; index < sum.length; index++) sum[index] = (sum[index] ?? 0) + (vector[index] ?? 0) * weight
}

function dot(a: Vector, b: Vector): number {
  let sum = 0
  for (let index = 0; index < a.length; index++) sum += (a[index] ?? 0) * (b[index] ?? 0)
  return sum
}

/** As a database keeps it: 32-bit numbers, the lowest byte first. */
export function encodeVector(vector: Vector): Uint8Array {
  const view = new DataView(new ArrayBuffer(vector.length * 4))
  for (let index = 0; index < vector.length; index++) view.setFloat32(index * 4, vector[index] ?? 0, true)
  return new Uint8Array(view.buffer)
}

export function decodeVector(bytes: Uint8Array): number[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Array.from({ length: bytes.byteLength >> 2 }, (_, index) => view.getFloat32(index * 4, true))
}
