/** What we tell a person whose file can't be transcribed: what happened, then what to do. */
export const AUDIO_PROBLEMS = {
  SOURCE_MISSING: 'The file is no longer there. Put it back or choose it again.',
  SOURCE_UNREADABLE: 'Quorvel is not allowed to read this file. Copy it to a folder of your own and choose the copy.',
  EMPTY_FILE: 'This file is empty. Choose another file, or copy this one again from where it came.',
  NOT_MEDIA: 'This file is not audio or video, or it is damaged. Check that it plays, or choose another file.',
  PLAYLIST:
    'This file is a playlist, or in a format that Quorvel does not read. Choose the audio or video file itself.',
  NO_AUDIO: 'This file has no sound. Choose a file with an audio track.',
  DISK_FULL: 'The disk is full. Free some space and try again.',
  FFMPEG_MISSING: 'Quorvel needs ffmpeg to read audio and could not start it. Install ffmpeg and try again.',
  CONVERSION_STUCK: 'Reading this file took too long. If it is on a network or USB drive, copy it here and try again.',
  CONVERSION_FAILED: 'The sound of this file could not be read. Check that it plays, then try again.',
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
