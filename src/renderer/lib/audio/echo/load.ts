/*
 * Chooses an echo canceller for a recording and loads its processor onto the audio context. The
 * context's sample rate and the user's setting are checked first; then AEC3 or MDF is tried where
 * it is allowed, with NLMS as the fall-back for both. The module that a processor needs is left in
 * a map by context, where the code that builds the node can find it. Failures end in a result
 * without a canceller and a breadcrumb, so the caller can go on recording.
 */
import mdfUrl from 'wasm-url:mdf'
import nlmsUrl from 'wasm-url:nlms'
import { readDesktopSettings } from '@renderer/lib/settings'
import type { SettingKey } from '@shared/settings'
import { startAec3ForContext } from './aec3/context-engines'
import { isAec3Enabled } from './aec3/flag'
import mdfWorkletUrl from './mdf/aec-mdf-worklet?worker&url'
import nlmsWorkletUrl from './nlms/aec-wasm-worklet?worker&url'
import { AEC_SAMPLE_RATE, type AecAlgorithm } from './protocol'
import { describeError, type LeaveBreadcrumb, reportAec3StartFallback, reportSpeexFallback } from './reports'

/**
 * While this is true, a stored choice of speex-mdf runs NLMS unless the caller passes
 * isMdfDisabled as false.
 */
const SPEEX_MDF_DISABLED = true

interface LoadOptions {
  enableKey: SettingKey
  /** AEC3 delays the sound, so a picture beside it has to be delayed too. */
  allowAec3?: boolean
  isMdfDisabled?: boolean
}

interface LoadedAec {
  aecEnabled: boolean
  aecAlgorithm: AecAlgorithm
}

/**
 * The algorithm is only a filler here, since nothing was loaded; aecEnabled is what counts.
 */
const OFF: LoadedAec = { aecEnabled: false, aecAlgorithm: 'nlms-dtd' }

/** What the processor that was loaded on a context needs for its node. */
export const loadedModules = new WeakMap<BaseAudioContext, { nlms?: WebAssembly.Module; mdf?: ArrayBuffer }>()

/** Chooses an echo canceller and loads it onto the context. Never rejects: a recording can do without one. */
export async function loadAecWorklet(
  context: BaseAudioContext,
  options: LoadOptions,
  breadcrumb: LeaveBreadcrumb,
): Promise<LoadedAec> {
  const { enableKey } = options
  const goWithout = (reason: string, data?: Record<string, unknown>) => {
    breadcrumb('aec_off', { reason, enableKey, ...data })
    return OFF
  }
  if (context.sampleRate !== AEC_SAMPLE_RATE) return goWithout('sample_rate', { sampleRate: context.sampleRate })
  try {
    const settings = await readDesktopSettings()
    // A missing or empty setting counts as on; any other text than 'true' turns the canceller off.
    if ((settings[enableKey] || 'true') !== 'true') return goWithout('setting')
    // The await has to stay inside the try, or a failed load would reject to the caller.
    return { aecEnabled: true, aecAlgorithm: await loadBest(context, options, settings.aec_algorithm, breadcrumb) }
  } catch (error) {
    console.warn('[AEC] not loaded; recording without echo cancellation:', error)
    return goWithout('load_failed', describeError(error))
  }
}

async function loadBest(
  context: BaseAudioContext,
  { enableKey, allowAec3, isMdfDisabled = SPEEX_MDF_DISABLED }: LoadOptions,
  chosen: string | undefined,
  breadcrumb: LeaveBreadcrumb,
): Promise<AecAlgorithm> {
  // When AEC3 is allowed but fails to start, NLMS comes next, even if the user chose speex-mdf.
  if (allowAec3 && (await isAec3Enabled())) {
    try {
      await startAec3ForContext(context)
      return 'webrtc-aec3'
    } catch (error) {
      reportAec3StartFallback(error, enableKey, breadcrumb)
    }
  } else if (chosen === 'speex-mdf' && !isMdfDisabled) {
    try {
      loadedModules.set(context, { mdf: await fetchAndValidateMdfWasm() })
      await context.audioWorklet.addModule(mdfWorkletUrl)
      return 'speex-mdf'
    } catch (error) {
      reportSpeexFallback('load_failed', error, enableKey, breadcrumb)
    }
  }
  // Replaces the entry that a failed MDF load may have left for this context.
  loadedModules.set(context, { nlms: await compileNlms() })
  await context.audioWorklet.addModule(nlmsWorkletUrl)
  return 'nlms-dtd'
}

/** For a screen from which a recording may start: the canceller is then at hand. Never rejects. */
export async function prepareAec(): Promise<void> {
  try {
    // Also fills the flag's cache, so a recording started within its lifetime need not wait for
    // the service.
    if (await isAec3Enabled()) await (await import('./aec3/engine')).compileAec3Wasm()
    else await compileNlms()
  } catch (error) {
    console.warn('[AEC] not prepared; the recording will load it:', error)
  }
}

let compiledNlms: Promise<WebAssembly.Module> | undefined

/** Compiles once per page. After a failure the next call tries again. */
function compileNlms(): Promise<WebAssembly.Module> {
  const compile = async () => WebAssembly.compile(await (await fetch(nlmsUrl)).arrayBuffer())
  // The promise is shared by calls that overlap. It is dropped on failure, since a kept rejection
  // would fail each later call.
  compiledNlms ??= compile().catch((error) => {
    compiledNlms = undefined
    throw error
  })
  return compiledNlms
}

async function fetchAndValidateMdfWasm(): Promise<ArrayBuffer> {
  if (!mdfUrl) throw new Error('mdf.wasm is not part of this build')
  const reply = await fetch(mdfUrl)
  if (!reply.ok) throw new Error(`mdf.wasm could not be fetched: ${reply.status}`)
  const bytes = await reply.arrayBuffer()
  // The result is dropped: this only makes broken bytes fail here, where NLMS can still be loaded
  // instead. The processor takes the bytes and instantiates them itself.
  await WebAssembly.compile(bytes)
  return bytes
}
