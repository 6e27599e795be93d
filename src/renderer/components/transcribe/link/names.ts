/** What a recording from a link is called, by the title of its media. */

/** What yt-dlp writes for media without a title. */
const NO_TITLE = /^(unknown|untitled|none|n\/?a)$/i
const MAX_TITLE_CHARS = 200
const MAX_FILE_BASE_CHARS = 120

export function linkImportTitle(title: string | undefined): string | undefined {
  const plain = oneLine((title ?? '').normalize('NFC').replace(/\p{Cc}+/gu, ' '))
  return plain && !NO_TITLE.test(plain) ? cut(plain, MAX_TITLE_CHARS) : undefined
}

export function linkImportFilename(title: string | undefined): string {
  const allowed = (linkImportTitle(title) ?? '').replace(/\s+\|\s+/g, ' - ').replace(/[\\/:*?"<>|]+/g, ' ')
  return `${cut(oneLine(allowed).replace(/[. ]+$/, ''), MAX_FILE_BASE_CHARS) || 'audio'}.mp3`
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** By code points, so that no character is cut in half. */
function cut(text: string, maxLength: number): string {
  return [...text].slice(0, maxLength).join('').trim()
}
