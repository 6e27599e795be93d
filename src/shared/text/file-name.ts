/** File systems on Linux take names of 255 bytes, and many scripts need three for a letter. This leaves room for an ending. */
const MAX_NAME_BYTES = 200

/** The beginning of a file's name that fits everywhere, in whole characters. */
export function cutFileName(name: string): string {
  return name.slice(0, new TextEncoder().encodeInto(name, new Uint8Array(MAX_NAME_BYTES)).read)
}
