export function stopTracks(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

/** Stops a live track the way a lost device does: with the event `ended`, which `stop` alone does not fire. */
export function endTrack(track: MediaStreamTrack): void {
  if (track.readyState !== 'live') return
  track.stop()
  track.dispatchEvent(new Event('ended'))
}

/** Never rejects, also not for a context that is closed already. */
export function closeContext(context: AudioContext): Promise<void> {
  return context.close().catch(() => {})
}

/** A track fires no event when its own page stops it, so whoever holds something for it has to step in here. */
export function afterTrackStop(track: MediaStreamTrack, listener: () => void): void {
  const stop = track.stop.bind(track)
  track.stop = () => {
    track.stop = stop
    stop()
    listener()
  }
}
