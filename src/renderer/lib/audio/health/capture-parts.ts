/** The contexts and tracks of a capture, by the names that log lines give them. */
export interface CaptureParts {
  contexts: Record<string, BaseAudioContext | null>
  tracks: Record<string, MediaStreamTrack | null>
}

/**
 * A running 48 kHz context `mix48k` and a muted track `mic` give `contexts[mix48k=running@48000]
 * tracks[mic=live/muted]`. A part that is null is still listed, as `none`.
 */
export function describeParts({ contexts, tracks }: CaptureParts): string {
  return `contexts[${describeEach(contexts, describeContext)}] tracks[${describeEach(tracks, describeTrack)}]`
}

export function describeContext(context: BaseAudioContext | null): string {
  return context ? `${context.state}@${context.sampleRate}` : 'none'
}

/**
 * Only the unusual flags are written, so a bare `live` means neither muted nor disabled.
 */
function describeTrack(track: MediaStreamTrack | null): string {
  return track ? `${track.readyState}${track.muted ? '/muted' : ''}${track.enabled ? '' : '/disabled'}` : 'none'
}

function describeEach<Part>(parts: Record<string, Part>, describe: (part: Part) => string): string {
  return Object.entries(parts)
    .map(([name, part]) => `${name}=${describe(part)}`)
    .join(' ')
}
