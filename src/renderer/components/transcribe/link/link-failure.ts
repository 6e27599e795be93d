/*
 * Turns the error of a failed link import into a sentence for the person. Errors are sorted by
 * code: the words of a failed download are matched against known texts, a missing downloader has
 * its own sentence, and the rest is described like other cloud failures. Matched and unknown
 * download errors keep the raw message as detail.
 */
import { getT, type MessageKey } from '@renderer/lib/i18n'
import type { UploadPhase } from '@renderer/lib/upload/queue-item'
import { errorCode, errorMessage } from '@shared/errors'
import { INTO_LOCAL_NETWORK, LIVE_NOT_ENDED } from '@shared/failure-texts'
import { describeCloudFailure } from '../cloud/failure'
import type { Import } from '../imports'
import { importWords } from '../words'

type Key = MessageKey<typeof importWords>

/**
 * Looked up by the whole message, before the patterns. These sentences need no detail below them.
 */
const OWN_REFUSALS: Record<string, Key | undefined> = {
  [INTO_LOCAL_NETWORK]: 'socialLocalNetwork',
  [LIVE_NOT_ENDED]: 'socialNotEnded',
}

/** In the words of yt-dlp. */
const SIGNS: [RegExp, Key][] = [
  [/live event will begin|Premieres in/i, 'socialNotEnded'],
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
  const { t } = getT(importWords)
  const refusal = OWN_REFUSALS[message]
  if (refusal) return { error: t(refusal) }
  // The first matching pattern wins, so their order counts: a message with both "sign in" and
  // "HTTP Error 404" is told as a needed sign-in.
  return { error: t(SIGNS.find(([sign]) => sign.test(message))?.[1] ?? 'socialFailed'), errorDetail: message }
}

/** For a link on its way to the cloud. `phase` is where that ended. */
export function describeLinkError(error: unknown, phase?: UploadPhase): Pick<Import, 'error' | 'errorDetail'> {
  const code = errorCode(error)
  if (code === 'YTDLP_FAILED') return describeLinkFailure(errorMessage(error))
  if (code === 'YTDLP_UNAVAILABLE') return { error: getT(importWords).t('socialNoDownloader') }
  return describeCloudFailure(error, phase)
}
