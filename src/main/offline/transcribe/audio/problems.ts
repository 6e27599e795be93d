import { FAILURE_SENTENCES } from '@shared/failure-sentences'

/** What we tell a person whose file can't be transcribed: what happened, then what to do. */
export const AUDIO_PROBLEMS = {
  SOURCE_MISSING: FAILURE_SENTENCES.fileGone,
  SOURCE_UNREADABLE: FAILURE_SENTENCES.fileUnreadable,
  EMPTY_FILE: FAILURE_SENTENCES.fileEmpty,
  NOT_MEDIA: FAILURE_SENTENCES.fileNotMedia,
  PLAYLIST: FAILURE_SENTENCES.filePlaylist,
  NO_AUDIO: FAILURE_SENTENCES.fileWithoutSound,
  DISK_FULL: FAILURE_SENTENCES.diskFull,
  FFMPEG_MISSING: FAILURE_SENTENCES.ffmpegMissing,
  CONVERSION_STUCK: FAILURE_SENTENCES.fileTooSlow,
  CONVERSION_FAILED: FAILURE_SENTENCES.fileSoundUnreadable,
} as const

export type AudioProblem = keyof typeof AUDIO_PROBLEMS

const SIGNS: [AudioProblem, RegExp][] = [
  ['DISK_FULL', /No space left on device|Disk quota exceeded|\bENOSPC\b|\bEDQUOT\b/i],
  ['SOURCE_MISSING', /No such file or directory/i],
  ['SOURCE_UNREADABLE', /Permission denied/i],
  ['NO_AUDIO', /does not contain any stream|matches no streams/],
  ['PLAYLIST', /not on whitelist/],
  ['NOT_MEDIA', /Invalid data found|Invalid argument|End of file|Is a directory|could not find codec parameters/i],
]

/** Recognises a problem in the error output of ffmpeg or in the message of a file error. */
export function recogniseAudioProblem(errorText: string): AudioProblem | undefined {
  return SIGNS.find(([, sign]) => sign.test(errorText))?.[0]
}
