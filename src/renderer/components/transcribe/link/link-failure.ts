import { getT, type MessageKey } from '@renderer/lib/i18n'
import { importWords } from '../words'

const SIGNS: [RegExp, MessageKey<typeof importWords>][] = [
  [/leads into the local network/, 'socialLocalNetwork'],
  [/No space left|ENOSPC/i, 'socialDiskFull'],
  [/Unsupported URL|No video formats|output file not found|unable to obtain file audio codec/i, 'socialNoMedia'],
  [/HTTP Error (404|410)/, 'socialNotFound'],
  [/urlopen error|TransportError|timed out|Failed to resolve|Connection (refused|reset)/i, 'socialUnreachable'],
]

/** A sentence with the way out, for the words of yt-dlp. */
export function describeLinkFailure(message: string): string {
  return getT(importWords).t(SIGNS.find(([sign]) => sign.test(message))?.[1] ?? 'socialFailed')
}
