/** Of the files that can be transcribed. */
export const MEDIA_EXTENSIONS: ReadonlySet<string> = new Set([
  ...'mp3 wav ogg opus flac aac m4a wma webm aiff aif amr'.split(' '),
  ...'mp4 mov avi mkv wmv asf mpeg mpg'.split(' '),
])

/** What a recording is called until it gets a title: "Interview 2.wav" gives "Interview 2". Null without a name. */
export function nameFromFile(fileName: string | null | undefined): string | null {
  const [, name, extension = ''] = /^(.*\S)\.(\w+)$/.exec(fileName ?? '') ?? []
  return (name && MEDIA_EXTENSIONS.has(extension.toLowerCase()) ? name : fileName) || null
}
