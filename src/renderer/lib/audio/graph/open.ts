import { launchValues } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { AppError } from '@shared/errors'
import { delay } from '@shared/time/delay'
import type { CaptureGraph, CaptureOptions } from '../capture-graph'
import { captureDevicesFor, selectCaptureGraph } from '../echo/capture-plan'
import { loadAecWorklet } from '../echo/load'
import { type MeetingMicrophone, openMeetingMicrophone, RECORDING_FIRST_MS } from '../microphone/open'
import { MicPreflightError, runMicPreflightCheck } from '../microphone/preflight'
import { closeContext, stopTracks } from '../release'
import { acquireSystemAudio } from '../system/acquire'
import { audioWords } from '../words'
import { GRAPH_SAMPLE_RATE } from './pcm-protocol'
import pcmWorkletUrl from './pcm-worklet?worker&url'
import { type GraphInputs, WebAudioGraph } from './web-audio-graph'

/**
 * Nobody listens to this context, so it can afford a large buffer. With the default of 10 ms a busy computer drops
 * sound from each source separately, and every drop makes the echo canceller learn the room again.
 */
const BUFFER_SECONDS = 0.085

const PLAN_ERROR_WORDS = {
  'system-audio-unavailable': 'libSystemAudioUnavailable',
  'no-audio-source': 'libNoAudioSource',
} as const

/**
 * Opens the devices and wires them. Rejects with `MicPreflightError`, with the code `system-audio-unavailable` or
 * `no-audio-source` and a text for the person, or with the signal's reason; nothing is left open then.
 */
export function openCaptureGraph(options: CaptureOptions): Promise<CaptureGraph> {
  return buildGraph((context, failed) => openInputs(context, options, failed), options)
}

/** A graph on sound that the caller has opened, which counts as its microphone. The caller's tracks are never stopped. */
export function openPreviewGraph(stream: MediaStream): Promise<CaptureGraph> {
  return buildGraph(async (_context, failed) => {
    const copy = new MediaStream(stream.getAudioTracks().map((track) => track.clone()))
    onAbort(failed, () => stopTracks(copy))
    const microphone = { stream: copy, fellBack: false, label: copy.getTracks()[0]?.label ?? '' }
    return { microphone, system: null, systemFellBack: false, aecAlgorithm: null }
  })
}

/** Takes as long as opening a device. Whoever makes one ahead and then does without a graph closes it. */
export function makeCaptureContext(): AudioContext {
  const context = new AudioContext({ sampleRate: GRAPH_SAMPLE_RATE, latencyHint: BUFFER_SECONDS })
  // The first module starts the audio thread, which would hold up a microphone that is already being opened.
  loadPcmEncoder(context).catch(() => {})
  return context
}

/** The browser loads it once for each context. */
function loadPcmEncoder(context: AudioContext): Promise<void> {
  return context.audioWorklet.addModule(pcmWorkletUrl)
}

/** `failed` aborts when no graph comes of it, and only then. A device may take for ever, so nothing waits for one. */
async function buildGraph(
  open: (context: AudioContext, failed: AbortSignal) => Promise<GraphInputs>,
  { signal, context = makeCaptureContext() }: Pick<CaptureOptions, 'signal' | 'context'> = {},
): Promise<CaptureGraph> {
  const failure = new AbortController()
  try {
    signal?.throwIfAborted()
    const opening = Promise.all([open(context, failure.signal), loadPcmEncoder(context)])
    const aborted = new Promise<never>((_, reject) => onAbort(signal, () => reject(signal?.reason)))
    const [inputs] = await Promise.race([opening, aborted])
    return new WebAudioGraph(context, inputs)
  } catch (error) {
    failure.abort()
    void closeContext(context)
    throw error
  }
}

async function openInputs(context: AudioContext, options: CaptureOptions, failed: AbortSignal): Promise<GraphInputs> {
  const asked = captureDevicesFor(options.source)
  const releasedOnFailure = <Opened extends { stream: MediaStream } | null>(opened: Opened): Opened => {
    onAbort(failed, () => stopTracks(opened?.stream))
    return opened
  }
  const loadingAec = asked.echoCancellation
    ? loadAecWorklet(
        context,
        { enableKey: 'aec_enabled', allowAec3: options.allowEchoDelay ?? true },
        recordingBreadcrumb,
      )
    : null

  const openingMicrophone = asked.microphone ? tryMicrophone(options).then(releasedOnFailure) : null
  const openingSystem = asked.system
    ? afterMicrophone(openingMicrophone, options)
        .then(() => acquireSystemAudio())
        .then(releasedOnFailure)
    : null
  const microphone = await openingMicrophone
  if (asked.microphone && options.checkMicrophone) await checkMicrophone(microphone, options, failed)
  // Its device takes longer than the microphone's, and nothing that is said meanwhile may be lost.
  const mayJoin = options.startsWithMicrophone && microphone !== null
  const system = mayJoin ? await Promise.race([openingSystem, 'joining' as const]) : await openingSystem
  const joiningSystem = (system === 'joining' && openingSystem) || undefined

  const plan = selectCaptureGraph(options.source, { microphone: microphone !== null, system: system !== null })
  if ('error' in plan) throw new AppError(plan.error, getT(audioWords).t(PLAN_ERROR_WORDS[plan.error]))
  const aec = plan.systemFellBack ? null : await loadingAec
  const aecAlgorithm = aec?.aecEnabled ? aec.aecAlgorithm : null
  const { connectRecording } = options
  const { systemFellBack } = plan
  const opened = system === 'joining' ? null : system
  const missing = asked.microphone ? { stream: null, wantedId: options.micDeviceId } : null
  return {
    microphone: microphone ?? missing,
    system: opened,
    joiningSystem,
    systemFellBack,
    aecAlgorithm,
    connectRecording,
  }
}

/** Elsewhere than on Linux the browser opens the computer's sound only for a page that was clicked a moment ago. */
async function afterMicrophone(opening: Promise<unknown> | null, options: CaptureOptions): Promise<void> {
  if (!options.startsWithMicrophone || launchValues.platform !== 'linux' || !(await opening)) return
  if (!options.checkMicrophone) await delay(RECORDING_FIRST_MS)
}

function tryMicrophone({ micDeviceId, source, startsWithMicrophone }: CaptureOptions) {
  const options = { besideSystemAudio: source === 'both', waitsForName: !startsWithMicrophone }
  return openMeetingMicrophone(micDeviceId, options).catch((error: unknown) => {
    console.warn('[Capture] the microphone could not be opened:', error)
    return null
  })
}

/** Listens to the microphone that will be recorded. Without one the check tries for itself, and so learns the reason. */
async function checkMicrophone(opened: MeetingMicrophone | null, { micDeviceId }: CaptureOptions, signal: AbortSignal) {
  const openCopy = opened ? async () => ({ stream: opened.stream.clone() }) : undefined
  const result = await runMicPreflightCheck({ deviceId: micDeviceId, signal }, openCopy)
  if (!result.ok) throw new MicPreflightError(result)
}

function onAbort(signal: AbortSignal | undefined, listener: () => void): void {
  if (signal?.aborted) listener()
  else signal?.addEventListener('abort', listener, { once: true })
}
