import { MEDIA_EXTENSIONS } from '@shared/recordings/file-name'

const AUDIO_TYPES = 'mpeg mp3 wav x-wav ogg flac x-flac aac m4a x-m4a webm mp4 aiff x-aiff amr opus wma x-ms-wma'.split(
  ' ',
)
const VIDEO_TYPES = 'mp4 webm ogg quicktime x-matroska avi x-msvideo x-ms-asf x-ms-wmv mpeg'.split(' ')

const MEDIA_TYPES = new Set([
  ...AUDIO_TYPES.map((type) => `audio/${type}`),
  ...VIDEO_TYPES.map((type) => `video/${type}`),
])

/** For the `accept` of a file input. */
export const ACCEPTED_FILES = [...MEDIA_TYPES, ...[...MEDIA_EXTENSIONS].map((extension) => `.${extension}`)].join(',')

export const COMMON_UPLOAD_FORMATS = 'MP3, M4A, WAV, MP4, MOV, WebM'

const UPLOAD_FORMATS = 'AAC AIFF AMR ASF AVI FLAC M4A MKV MOV MP3 MP4 MPEG OGG Opus WAV WebM WMA WMV'.split(' ')

export function formatUploadFormats(locale: string): string {
  return new Intl.ListFormat(locale, { style: 'long', type: 'conjunction' }).format(UPLOAD_FORMATS)
}

/** Whether a file can be transcribed. Systems often name no type, or a wrong one; then the extension decides. */
export function isSupported(file: Pick<File, 'name' | 'type'>): boolean {
  const dot = file.name.lastIndexOf('.')
  return MEDIA_TYPES.has(file.type) || (dot >= 0 && MEDIA_EXTENSIONS.has(file.name.slice(dot + 1).toLowerCase()))
}
