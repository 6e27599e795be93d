import { readdir, rm, writeFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { isPrivateAddress, PrivateAddressError } from '@node/private-address'
import { type PublicProxyOptions, startPublicProxy } from '@node/public-proxy'
import { AppError } from '@shared/errors'
import { LIVE_NOT_ENDED } from '@shared/failure-texts'
import { byLine, runProgram } from './run'

interface LinkDownload {
  url: string
  /** Begins the name of the file, before the title. */
  id: string
  /** For this download alone. */
  folder: string
  ffmpegPath: string
  /** The text of a cookies file. */
  cookies?: string
  /** All that the link leads to is fetched through it. */
  proxyUrl?: string
  timeoutMs?: number
  signal: AbortSignal
  onProgress(progress: LinkProgress): void
}

/** `--no-playlist` alone still fetches all of a link that is only a playlist. */
const ONE_ITEM = ['--no-playlist', '--playlist-items', '1']
/** yt-dlp numbers what it finds in the code of a page, also where there is only one. */
const WITHOUT_NUMBER = ['--parse-metadata', '%(extractor)s %(title)s:^html5 (?P<title>.+) \\(1\\)$']
const AS_MP3 = ['--format', 'bestaudio/best', '--extract-audio', '--audio-format', 'mp3']
const PLAIN_OUTPUT = ['--newline', '--no-colors', '--encoding', 'utf-8']
/** A live stream would be downloaded for as long as it goes on. */
const ENDED = ['--match-filters', '!is_live']

/** Other protocols than HTTP pass by a proxy. */
const HTTP_FORMATS = ['bestaudio', 'best'].map((format) => `${format}[protocol~='^(http|m3u8)']`).join('/')

/** Reads what yt-dlp prints. */
interface LinkProgress {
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

/**
 * Like `downloadLinkSound`, but nothing that the link leads to may lie in the local network, or be too much. Also rejects
 * with `PRIVATE_ADDRESS` or `TOO_LARGE`.
 */
export async function downloadPublicLinkSound(
  program: string,
  {
    maxBytes,
    upstream,
    ...download
  }: Omit<LinkDownload, 'proxyUrl'> & Pick<PublicProxyOptions, 'maxBytes' | 'upstream'>,
): ReturnType<typeof downloadLinkSound> {
  if (await isPrivateAddress(download.url)) throw new PrivateAddressError()
  const proxy = await startPublicProxy({ maxBytes, upstream })
  const signal = AbortSignal.any([download.signal, proxy.broken])
  try {
    return await downloadLinkSound(program, { ...download, signal, proxyUrl: proxy.url })
  } catch (error) {
    throw proxy.broken.aborted ? proxy.broken.reason : error
  } finally {
    proxy.stop()
  }
}

/** Fetches a link's sound as an MP3. Rejects with `CANCELLED`, `TIMEOUT`, or with `YTDLP_FAILED` and yt-dlp's words. */
export async function downloadLinkSound(
  program: string,
  { url, id, folder, ffmpegPath, cookies, proxyUrl, timeoutMs, signal, onProgress }: LinkDownload,
): Promise<{ filePath: string; title?: string }> {
  const cookiesPath = join(folder, 'cookies.txt')
  if (cookies) await writeFile(cookiesPath, cookies, { mode: 0o600 })
  const args = [
    ...['--ignore-config', ...ONE_ITEM, ...WITHOUT_NUMBER, ...ENDED, ...AS_MP3, ...PLAIN_OUTPUT],
    ...(cookies ? ['--cookies', cookiesPath] : []),
    ...(proxyUrl ? ['--proxy', proxyUrl, '--format', HTTP_FORMATS] : []),
    ...(isAbsolute(ffmpegPath) ? ['--ffmpeg-location', ffmpegPath] : []),
    ...['--output', `${id}-%(title).150B.%(ext)s`, '--', url],
  ]
  let title: string | undefined
  let isLive = false
  const onOutput = byLine((line) => {
    isLive ||= line.includes('does not pass filter')
    title = parseTitleFromDestination(line, id) ?? title
    const progress = parseProgressLine(line)
    if (progress && !signal.aborted) onProgress({ ...progress, title })
  })
  // Hosts in `no_proxy` would be reached directly.
  const env = proxyUrl ? { ...process.env, http_proxy: proxyUrl, no_proxy: '', NO_PROXY: '' } : undefined
  const options = { cwd: folder, env, timeoutMs: timeoutMs ?? null, hasChildren: true, signal, onOutput }
  const { exitCode, stderr } = await runProgram(program, args, options).finally(() => rm(cookiesPath, { force: true }))
  if (exitCode !== 0) throw new AppError('YTDLP_FAILED', describeFailure(stderr, exitCode))
  const name = (await readdir(folder)).find((name) => name.startsWith(`${id}-`) && name.endsWith('.mp3'))
  signal.throwIfAborted()
  if (isLive) throw new AppError('YTDLP_FAILED', LIVE_NOT_ENDED)
  if (!name) throw new AppError('YTDLP_FAILED', 'Download completed but output file not found')
  return { filePath: join(folder, name), title }
}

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

function titleFromFileName(name: string): string {
  return USES_FULL_WIDTH_FORMS.test(name) ? name : Array.from(name, (char) => LOOK_ALIKES[char] ?? char).join('')
}

export function describeFailure(errorOutput: string, exitCode: number | null): string {
  const errorLine = errorOutput.split('\n').find((line) => line.includes('ERROR:'))
  // Many errors end with how to report them to its developers.
  const [reason = ''] = errorLine?.split('ERROR:').at(-1)?.split('; please report this issue') ?? []
  if (errorLine) return reason.trim() || 'Unknown yt-dlp error'
  return errorOutput.trim() || `yt-dlp exited with code ${exitCode}`
}
