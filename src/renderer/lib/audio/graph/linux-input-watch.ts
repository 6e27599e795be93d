import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { listAudioInputs } from '../devices/inputs'
import { endTrack } from '../release'
import type { WebAudioGraph } from './web-audio-graph'

/** Somebody may also choose another default while the inputs stay the same. To ask for it starts a program. */
const LOOKS_PER_NAME = 5

type WatchedGraph = Pick<WebAudioGraph, 'tracks' | 'micLabel' | 'reacquireSystemLoopback' | 'nameMovedMicrophone'>

/**
 * A sound server on Linux moves streams between inputs and tells the browser nothing. The stream of an unplugged
 * microphone goes on with whatever input is left, which may be the computer's sound. And while there is no microphone
 * our loopback device is the default input, so its stream is moved to the first one that is plugged in. The main process
 * moves it back at once. In case it could not, the loopback is opened anew.
 * `devicechange` can't be relied on for either, so this polls until the signal aborts.
 */
export async function watchLinuxInputs(graph: WatchedGraph, signal: AbortSignal): Promise<void> {
  let before = await listLabels()
  for (let look = 1; !signal.aborted; look++) {
    await delay(SECOND, signal)
    const now = await listLabels()
    if (now.join('\n') !== before.join('\n') || look % LOOKS_PER_NAME === 0) await graph.nameMovedMicrophone(now)
    const { micLabel, tracks } = graph
    if (micLabel && tracks.microphone && before.includes(micLabel) && !now.includes(micLabel)) {
      endTrack(tracks.microphone)
    }
    if (before.length === 0 && now.length > 0) await graph.reacquireSystemLoopback()
    before = now
  }
}

async function listLabels(): Promise<string[]> {
  return (await listAudioInputs()).map(({ label }) => label)
}
