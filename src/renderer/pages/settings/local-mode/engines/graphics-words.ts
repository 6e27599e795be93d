/*
 * Holds the words for everything on the page that concerns the graphics card: what was found,
 * where the language model last ran, the speed measurement, the CUDA choice and the NVIDIA
 * download. Texts shared with the main process are spread in first and a few are then replaced.
 * Components look the words up by key and pass the values for the placeholders, so a key or a
 * placeholder can't be renamed here alone. The messages choose between variants themselves, which
 * keeps such choices out of the components.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { GPU_ACTIONS, GPU_REASONS, GPU_RECOMMENDATIONS } from '@shared/models/gpu-texts'

/**
 * The spreads have to stay first, because of two equal keys the later one wins. In a `select`,
 * `other` takes each value that is not named: the backend `cpu` becomes "Processor", and the usage
 * `failed` becomes the text that CUDA did not start. A new phase or reason would thus get the
 * `other` text without any error, so it needs a branch of its own. In a `plural`, `#` is the
 * number: a count of 1 gives "1 device", 2 gives "2 devices". The short CUDA texts begin in lower
 * case because they follow a dash in the label.
 */
export const graphicsWords = defineWords('desktop', {
  ...GPU_REASONS,
  ...GPU_RECOMMENDATIONS,
  ...GPU_ACTIONS,
  // In place of the main process's own, which are for every system at once.
  gpuCpuAlways: 'Always works, and is used where no graphics card can be.',
  gpuVulkanNoDevices:
    'Vulkan is installed, but no graphics card answers. If this computer has one, install its newest driver.',
  gpuMetalOther: 'Only a Mac has it.',
  gpuReasonCudaToolkitAt: 'CUDA Toolkit found at {path}',
  gpuReasonVulkanLoaded:
    'Vulkan runtime loaded at {path} with {count, plural, one {# device} other {# devices}} available.',

  gpuTitle: 'Graphics card',
  gpuRefresh: 'Look again',
  gpuLooking: 'Looking at the graphics card',
  gpuProbeUnavailable: 'This needs a newer Quorvel. Update it, then try again.',
  gpuProbeTimedOut: 'The graphics card did not answer within {seconds} seconds.',
  gpuProbeUnknownError: 'The graphics card could not be looked at.',
  gpuDetected: 'Detected',
  gpuNoneDetected: 'No graphics card was found.',
  gpuDriver: 'driver {driver}',
  gpuBackendName: '{backend, select, cuda {CUDA (NVIDIA)} vulkan {Vulkan} metal {Metal} other {Processor}}',
  gpuAvailable: 'Ready',
  gpuInUse: 'Best choice',
  gpuUnavailable: 'Not available',
  gpuNotNeeded: 'Not needed',
  gpuFasterAlready: '{backend, select, cuda {CUDA} vulkan {Vulkan} other {Metal}} is ready, and faster.',
  gpuGet: 'Open the download page',
  gpuGetSize: 'Open the download page ({size})',
  gpuWhatHelps: 'What would help most',

  gpuLastLoad: 'Last used',
  gpuLoaded: 'Loaded {when}',
  gpuNotLoaded: 'The language model has not run since Quorvel started.',
  gpuNoSnapshot: 'Where the language model ran is not known.',
  gpuRanOn:
    '{backend, select, cuda {CUDA} vulkan {Vulkan} metal {Metal} other {The graphics card}} on {devices}, {layers, plural, one {# layer} other {# layers}}',
  gpuRanOnCpu: 'The processor. Answers take longer than with a graphics card.',
  gpuRanWithoutLayers: 'The graphics card was ready, but the model did not fit on it and ran on the processor.',
  gpuMismatch: 'Not the way that was chosen: {reason}',

  gpuMeasure: 'Measure the speed',
  gpuMeasureNote:
    'Runs the language model briefly in each way. It only measures and changes nothing. It has to wait while something is recorded or transcribed here.',
  gpuMeasureStart: 'Measure',
  gpuCheckCuda: 'Check CUDA',

  mainCudaLabel: 'CUDA (NVIDIA)',
  mainCudaShortMacos: 'not on a Mac',
  mainCudaReasonLlmMacos: 'A Mac runs the local language model on its own graphics instead.',
  mainCudaShortUnsupportedOs: 'not on this system',
  mainCudaReasonLlmUnsupportedOs: 'CUDA runs on Windows and Linux only.',
  mainCudaShortNeedsDownload: 'needs NVIDIA acceleration',
  mainCudaReasonLlmNeedsDownload: 'Download NVIDIA acceleration on this page first.',
  mainCudaReasonLlmNeedsMathLibs: 'Some NVIDIA files are missing. NVIDIA acceleration on this page brings them.',
  mainCudaShortNotIncluded: 'not included',
  mainCudaReasonLlmNotIncluded: 'Quorvel does not include CUDA for the local language model on this system.',
  mainCudaShortNeedsRuntime: 'needs the CUDA Toolkit',
  mainCudaReasonLlmNeedsRuntime: "NVIDIA's CUDA Toolkit is not installed.",
  mainCudaShortNotOffered: 'not offered on this system',
  mainCudaReasonWhisperNotOffered: 'There is no CUDA transcription engine for this system.',
  mainCudaShortNeedsNvidia: 'requires an NVIDIA graphics card',
  mainCudaReasonWhisperNoNvidia: 'CUDA only runs on NVIDIA graphics cards, and none was found.',
  mainComputeOverride:
    'Force Vulkan is set, so this choice has no effect. Clear that override and restart Quorvel to choose again.',

  nvidiaTitle: 'NVIDIA acceleration',
  nvidiaNote: 'Lets the local language model use your NVIDIA graphics card with CUDA, which is faster than Vulkan.',
  nvidiaUnavailable:
    '{reason, select, no_nvidia {No NVIDIA graphics card was found.} driver_unknown {The NVIDIA driver did not answer. Install the newest one, then look again.} driver_too_old {The NVIDIA driver {driver} is too old. Install {minimum} or newer.} manifest_unreachable {The download could not be reached. Check your connection.} not_published {Not available yet for this version} other {Not available on this computer.}}',
  nvidiaOffer: '{download} to download, {extracted} on the disk.',
  nvidiaDownload: 'Download',
  nvidiaPhase:
    '{phase, select, checking {Checking the free space} downloading {Downloading, {done} of {total}} verifying {Checking the download} extracting {Unpacking} other {Testing it on the graphics card}}',
  nvidiaUsage:
    '{usage, select, in_use {In use} pending {Installed. The next summary or answer uses it.} choice {Installed, but another way was chosen for the language model.} other {Installed, but CUDA did not start. Vulkan is used instead.}}',
  nvidiaRemove: 'Remove',
  nvidiaSize: '{size} on the disk',
})
