/** Lets the devices of a recording open while its start still writes a row and draws a page. */

import type { CaptureGraph, CaptureOptions } from '../capture-graph'
import { findChosenMicrophone } from '../devices/choice'
import { openCaptureGraph } from './open'

type Sources = Pick<CaptureOptions, 'source' | 'checkMicrophone' | 'context'>

interface Opening extends Sources {
  micDeviceId: Promise<string | undefined>
  graph: Promise<CaptureGraph>
  abandoned: AbortController
}

let ahead: Opening | null = null

/** A recording that somebody has started must hear them at once. */
const openAtOnce = (options: CaptureOptions) => openCaptureGraph({ ...options, startsWithMicrophone: true })

/** Opens what the next `takeCaptureGraph` will ask for. Call the result once the start is over, in whatever way. */
export function openCaptureAhead(sources: Sources, open = openAtOnce): () => void {
  if (ahead) abandon(ahead)
  const abandoned = new AbortController()
  const micDeviceId = findChosenMicrophone()
  const graph = micDeviceId.then((id) => open({ ...sources, micDeviceId: id, signal: abandoned.signal }))
  // Whoever takes it gets the failure.
  graph.catch(() => {})
  const opening: Opening = { ...sources, micDeviceId, graph, abandoned }
  ahead = opening
  return () => {
    if (ahead === opening) abandon(opening)
  }
}

/** Like `openCaptureGraph`, and sooner when the same devices are being opened already. */
export async function takeCaptureGraph(options: CaptureOptions, open = openAtOnce): Promise<CaptureGraph> {
  const { source, checkMicrophone = false, micDeviceId, signal } = options
  const opening = ahead
  ahead = null
  if (!opening) return open(options)
  const isSame = opening.source === source && (opening.checkMicrophone ?? false) === checkMicrophone
  if (!isSame || (await opening.micDeviceId) !== micDeviceId) {
    abandon(opening)
    return open(options)
  }
  const giveUp = () => opening.abandoned.abort(signal?.reason)
  if (signal?.aborted) giveUp()
  signal?.addEventListener('abort', giveUp, { once: true })
  return opening.graph
}

function abandon(opening: Opening): void {
  if (ahead === opening) ahead = null
  opening.abandoned.abort()
  // It may have opened already, and the signal then does nothing any more.
  opening.graph.then((graph) => graph.close()).catch(() => {})
}
