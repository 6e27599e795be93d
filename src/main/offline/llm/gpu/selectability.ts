/** Whether CUDA may be chosen in the settings, and the words for a back end that did not start. */
import { createLogger } from '@node/log'
import type { CudaSelectability, CudaVerdict, NvidiaDetection } from '@shared/models/gpu'
import type { LlmBackendChoice } from '@shared/models/language-model'
import { detectNvidiaPresence } from './runtime-check'
import { findCudartLibrary, type GpuSystem, probeCudaBundlePresence } from './system'

/**
 * The facts are gathered beforehand, so decideCudaSelectability touches no disk and gives the same
 * verdict for the same input.
 */
interface LlmCudaFacts {
  platform: NodeJS.Platform
  /** The download for NVIDIA cards is installed. */
  hasBundle: boolean
  /** The CUDA build lies beside the application. Null: the probe could not answer. */
  hasBuild: boolean | null
  /** The same for a CUDA runtime on the system. */
  hasRuntime: boolean | null
}

const log = createLogger('cuda-selectability')

/**
 * One object shared by both verdicts, for when a probe gave no answer. It is returned as it is,
 * not copied, so a caller must not change it.
 */
const UNKNOWN: CudaVerdict = { verdict: 'unknown', code: 'unknown', short: '', reason: '' }
const AVAILABLE: CudaVerdict = {
  verdict: 'available',
  code: 'llm-available',
  short: '',
  reason: 'The local language model can use CUDA on this computer.',
}

/**
 * Collects the facts and then asks the two decide functions. The two library probes fail
 * separately: when one throws, the other's answer still counts. A rejection of
 * detectNvidiaPresence is not caught here and reaches the caller.
 */
export async function probeCudaSelectability(system: GpuSystem, hasBundle: boolean): Promise<CudaSelectability> {
  // A thrown error becomes null and not false, because false would tell the user that something is
  // missing when nobody could look.
  const answer = (what: string, probe: () => boolean) => {
    try {
      return probe()
    } catch (error) {
      log.warn(`${what} probe failed; reporting unknown:`, error)
      return null
    }
  }
  const { detection } = await detectNvidiaPresence(system)
  return {
    llm: decideCudaSelectability({
      platform: system.platform,
      hasBundle,
      hasBuild: answer('bundle', () => probeCudaBundlePresence(system).bundlePresent),
      hasRuntime: answer('CUDA runtime', () => findCudartLibrary(system) !== null),
    }),
    whisper: decideWhisperCuda(system.platform, detection),
  }
}

/**
 * The checks run from the broadest obstacle to the narrowest: system, installed download, build,
 * runtime. The first that applies decides. For example, win32 with no download, a build and no
 * runtime passes the first three and ends at 'llm-needs-math-libs'. On linux a null hasBuild gives
 * 'unknown' even if a runtime was found.
 */
export function decideCudaSelectability({ platform, hasBundle, hasBuild, hasRuntime }: LlmCudaFacts): CudaVerdict {
  const isWindows = platform === 'win32'
  if (platform === 'darwin') {
    return unavailable('llm-macos', 'not on a Mac', 'A Mac runs the local language model on its own graphics instead.')
  }
  if (!isWindows && platform !== 'linux') {
    return unavailable('llm-unsupported-os', 'not on this system', 'CUDA runs on Windows and Linux only.')
  }
  // Stands before the null checks, so an installed download counts as available even when both
  // probes failed. Only the reason differs from AVAILABLE; the code stays 'llm-available'. On
  // Linux hasBundle has no influence.
  if (isWindows && hasBundle) return { ...AVAILABLE, reason: 'NVIDIA acceleration is installed.' }
  // Null has to be caught before the next test, since !null is true and would report a failed
  // probe as a missing build.
  if (hasBuild === null) return UNKNOWN
  if (!hasBuild) {
    return isWindows
      ? unavailable(
          'llm-needs-download',
          'needs NVIDIA acceleration',
          'The local language model needs NVIDIA acceleration for this, a download in the Local Mode settings.',
        )
      : unavailable('llm-not-included', 'not included', 'Quorvel does not include CUDA for the local language model.')
  }
  // From here on the build is known to be present. Null is falsy too, so without this line a
  // failed probe would end in the advice to install something.
  if (hasRuntime === null) return UNKNOWN
  if (hasRuntime) return AVAILABLE
  return isWindows
    ? unavailable(
        'llm-needs-math-libs',
        'needs NVIDIA acceleration',
        "NVIDIA's math libraries are missing. NVIDIA acceleration in the Local Mode settings brings them.",
      )
    : unavailable('llm-needs-runtime', 'needs the CUDA Toolkit', "NVIDIA's CUDA Toolkit is not installed.")
}

/** The speech engine's CUDA build brings its own libraries, so only the card counts. */
export function decideWhisperCuda(platform: NodeJS.Platform, nvidia: NvidiaDetection): CudaVerdict {
  if (platform !== 'win32') {
    const reason = 'Quorvel does not offer a CUDA transcription engine for this operating system.'
    return unavailable('whisper-not-offered', 'not offered on this system', reason)
  }
  // Any detection that is neither 'undetermined' nor 'none' falls through to the available verdict
  // below, so a new value of NvidiaDetection would count as a card found.
  if (nvidia === 'undetermined') return UNKNOWN
  if (nvidia === 'none') {
    const reason = 'CUDA only runs on NVIDIA graphics cards, and no NVIDIA card was found on this machine.'
    return unavailable('whisper-no-nvidia', 'requires an NVIDIA graphics card', reason)
  }
  return {
    verdict: 'available',
    code: 'whisper-nvidia-detected',
    short: '',
    reason: 'An NVIDIA graphics card was detected, so the CUDA transcription engine can run on this machine.',
  }
}

/**
 * Searched for anywhere in the raw error, in any case. One match is enough: "libcudart.so.12:
 * cannot open shared object file" fits twice over. There is no g flag, which would make test()
 * remember its position between calls.
 */
const MISSING_DEPENDENCY =
  /NoBinaryFoundError|no binary found|ERR_DLOPEN_FAILED|specified module could not be found|cannot open shared object file|cublas|cudart|libcuda|nvcuda/i

/**
 * Each name opens a sentence in humanizeBackendLoadFailure, hence the capital letters.
 */
const BACKEND_NAMES: Record<LlmBackendChoice, string> = {
  auto: 'The automatic choice',
  cuda: 'CUDA',
  vulkan: 'Vulkan',
  metal: 'Metal',
  cpu: 'The processor',
}

/**
 * Looked up by the back end that was in use before, not by the one that failed.
 */
const STAYING: Record<LlmBackendChoice, string> = {
  vulkan: 'Staying on Vulkan, which is the GPU option that works across NVIDIA, AMD and Intel cards.',
  metal: "Staying on Metal, your Mac's own graphics acceleration.",
  cpu: 'Staying on the processor-only option.',
  cuda: 'Staying on CUDA.',
  auto: 'Staying on the automatic option, which picks whichever setting your machine can actually run.',
}

/** `detail` is for the technical details. */
export function humanizeBackendLoadFailure(
  backend: LlmBackendChoice,
  rawError: string,
  previous: LlmBackendChoice,
): { message: string; detail: string } {
  // The raw error goes only here. The message stays in plain words in both outcomes.
  const detail = `${backend}: ${rawError}`
  const staying = STAYING[previous]
  // An error that names no missing file gets the general sentence and the hint to the details.
  // With backend 'vulkan', previous 'cpu' and the error 'ERR_DLOPEN_FAILED' this branch is
  // skipped, and the message starts with "Vulkan needs support files" and ends with "Staying on
  // the processor-only option."
  if (!MISSING_DEPENDENCY.test(rawError)) {
    const advice = 'Open the technical details if you want to report this.'
    return { message: `${BACKEND_NAMES[backend]} could not start on this machine. ${staying} ${advice}`, detail }
  }
  const problem =
    backend === 'cuda'
      ? 'CUDA for the local AI model needs NVIDIA acceleration, a separate download in Local Mode settings, and it is not installed on this computer.'
      : `${BACKEND_NAMES[backend]} needs support files that are not installed on this machine.`
  return { message: `${problem} Nothing is broken and there is nothing you need to do. ${staying}`, detail }
}

function unavailable(code: string, short: string, reason: string): CudaVerdict {
  return { verdict: 'unavailable', code, short, reason }
}
