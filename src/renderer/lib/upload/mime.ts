type MediaKind = 'audio' | 'video'

const MP4_EXTENSIONS = { audio: ['mp4', 'm4a'], video: ['mp4'] }

/** For our own recordings, which are WebM unless their extension says MP4. */
function getMimeForExtension(extension: string | null | undefined, kind: MediaKind = 'video'): string {
  const bare = (extension ?? '').toLowerCase().replace(/^\./, '').trim()
  return `${kind}/${MP4_EXTENSIONS[kind].includes(bare) ? 'mp4' : 'webm'}`
}

export function getMimeForFilename(filename: string | null | undefined, kind: MediaKind = 'video'): string {
  return getMimeForExtension(filename?.match(/\.([^./\\]*)$/)?.[1], kind)
}
