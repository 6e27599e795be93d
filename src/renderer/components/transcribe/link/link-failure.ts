import { getT, type MessageKey } from '@renderer/lib/i18n'
import type { UploadPhase } from '@renderer/lib/upload/queue-item'
import { errorCode, errorMessage } from '@shared/errors'
import { describeCloudFailure } from '../cloud/failure'
import type { Import } from '../imports'
import { importWords } from '../words'

const SIGNS: [RegExp, MessageKey<typeof importWords>][] = [
  [/leads into the local network/, 'socialLocalNetwork'],
  [/live stream that has not ended|live event will begin|Premieres in/i, 'socialNotEnded'],
  [/--(cookies|username|video-password)|sign in|private video|members-only/i, 'socialNeedsSignIn'],
  [/No space left|ENOSPC/i, 'socialDiskFull'],
  [/Unsupported URL|No video formats|output file not found|unable to obtain file audio codec/i, 'socialNoMedia'],
  [/HTTP Error (404|410)/, 'socialNotFound'],
  [
    /urlopen error|TransportError|timed out|Failed to resolve|Connection (refused|reset)|Bad Gateway/i,
    'socialUnreachable',
  ],
]

/** A sentence with the way out, and under it the words of yt-dlp. */
export function describeLinkFailure(message: string): Pick<Import, 'error' | 'errorDetail'> {
  const key = SIGNS.find(([sign]) => sign.test(message))?.[1] ?? 'socialFailed'
  // Those words are our own, and would say the same twice.
  const isOurs = message.startsWith('This link ')
  return { error: getT(importWords).t(key), errorDetail: isOurs ? undefined : message }
}

/** For a link on its way to the cloud. `phase` is where that ended. */
export function describeLinkError(error: unknown, phase?: UploadPhase): Pick<Import, 'error' | 'errorDetail'> {
  const code = errorCode(error)
  if (code === 'YTDLP_FAILED') return describeLinkFailure(errorMessage(error))
  if (code === 'YTDLP_UNAVAILABLE') return { error: getT(importWords).t('socialNoDownloader') }
  return describeCloudFailure(error, phase)
}
