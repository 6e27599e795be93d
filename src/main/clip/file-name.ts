/** With an extension and `.part` it stays below what file systems allow. */
const MAX_NAME_BYTES = 200

/** The title of a recording as a file name without an extension. */
export function safeRecordingFileName(title: string): string {
  const name = title
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, (character) => (/\s/.test(character) ? ' ' : ''))
    .replace(/\s+/g, ' ')
    .trim()
  return cutToBytes(name).replace(/[\s.]+$/, '') || 'Recording'
}

function cutToBytes(name: string): string {
  const characters = [...name]
  while (Buffer.byteLength(characters.join('')) > MAX_NAME_BYTES) characters.pop()
  return characters.join('')
}
