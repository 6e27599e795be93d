/** File systems on Linux take names of 255 bytes, and many scripts need three for a letter. This leaves room for an ending. */
const MAX_NAME_BYTES = 200

/** The beginning of a file's name that fits everywhere, in whole characters. */
export function cutFileName(name: string): string {
  const { read } = new TextEncoder().encodeInto(name, new Uint8Array(MAX_NAME_BYTES))
  // A limit in letters may have cut an emoji in half before.
  return name.slice(0, read).replace(/\p{Surrogate}$/u, '')
}
