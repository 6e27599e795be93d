/** Reads what yt-dlp prints. */
export interface LinkProgress {
  percentage: number
  /** As yt-dlp prints them. */
  speed?: string
  eta?: string
  title?: string
}

const PROGRESS = /\[download\]\s+(\d+(?:\.\d+)?)%(?:\s+of\s+(?:~\s*)?\S+\s+at\s+(\S+)\s+ETA\s+(\S+))?/
const DESTINATION = /\[download\]\s+Destination:\s+(.+)/

/** What yt-dlp writes in place of the characters that a file name on Windows can't hold. */
const LOOK_ALIKES: Record<string, string> = {
  '｜': '|',
  '？': '?',
  '⧸': '/',
  '⧹': '\\',
  '：': ':',
  '＂': '"',
  '＊': '*',
  '＜': '<',
  '＞': '>',
}
const USES_FULL_WIDTH_FORMS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u

export function parseProgressLine(line: string): LinkProgress | null {
  const [, percentage, speed, eta] = PROGRESS.exec(line) ?? []
  if (!percentage) return null
  return { percentage: Number(percentage), ...(speed && { speed, eta }) }
}

export function parseTitleFromDestination(line: string, downloadId: string): string | null {
  const name = DESTINATION.exec(line)?.[1]?.trim()
  if (!name) return null
  const [, ...title] = name.split(`${downloadId}-`)
  // The title may contain the id as well.
  return titleFromFileName(title.length > 0 ? title.join(`${downloadId}-`).replace(/(?<=.)\.[^.]*$/, '') : name)
}

export function titleFromFileName(name: string): string {
  return USES_FULL_WIDTH_FORMS.test(name) ? name : Array.from(name, (char) => LOOK_ALIKES[char] ?? char).join('')
}

export function describeFailure(errorOutput: string, exitCode: number | null): string {
  const errorLine = errorOutput.split('\n').find((line) => line.includes('ERROR:'))
  // Many errors end with how to report them to its developers.
  const [reason = ''] = errorLine?.split('ERROR:').at(-1)?.split('; please report this issue') ?? []
  if (errorLine) return reason.trim() || 'Unknown yt-dlp error'
  return errorOutput.trim() || `yt-dlp exited with code ${exitCode}`
}
