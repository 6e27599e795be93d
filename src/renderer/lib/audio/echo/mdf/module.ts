/*
 * Fetches the MDF wasm and compiles it once as a check, but hands on the raw bytes.
 */
import mdfUrl from 'wasm-url:mdf'

export async function fetchAndValidateMdfWasm(): Promise<ArrayBuffer> {
  if (!mdfUrl) throw new Error('mdf.wasm is not part of this build')
  const reply = await fetch(mdfUrl)
  if (!reply.ok) throw new Error(`mdf.wasm could not be fetched: ${reply.status}`)
  const bytes = await reply.arrayBuffer()
  await WebAssembly.compile(bytes)
  return bytes
}
