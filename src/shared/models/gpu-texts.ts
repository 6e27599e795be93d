/** What the probe of the graphics card says. The pages have the same texts in their language, under the same keys. */

export const GPU_REASONS = {
  gpuCpuAlways: 'CPU inference is always available; it is the default fallback when no GPU backend is usable.',
  gpuCudaMac: 'CUDA is not available on macOS; Metal is used instead.',
  gpuCudaNoNvidia: 'CUDA needs an NVIDIA graphics card, and none was found.',
  gpuCudaBundle: 'NVIDIA acceleration is installed.',
  gpuCudaNoBundle: 'CUDA needs NVIDIA acceleration, a separate download.',
  gpuCudaNotIncluded:
    'Quorvel has no CUDA build of the language model for this system. Vulkan reaches NVIDIA cards too.',
  gpuCudaNoToolkit: 'An NVIDIA graphics card was found, but the CUDA Toolkit is not installed.',
  gpuVulkanMac: 'Vulkan is not the recommended path on macOS; Metal is used instead.',
  gpuVulkanNoLoader:
    'Vulkan runtime loader is not installed. Most GPU drivers install this automatically; installing the Vulkan Runtime separately is also an option.',
  gpuVulkanNoDevices:
    'Vulkan runtime is installed but reports zero physical devices. On Windows this is usually caused by implicit overlay layers (Steam, Epic, GOG Galaxy, NVIDIA Optimus) interfering with headless compute. If CUDA is active, no action is needed - CUDA is faster on NVIDIA hardware anyway. If CUDA is not available on your hardware, update your GPU driver or check that your discrete GPU is enabled in BIOS.',
  gpuMetalOther: 'Metal is a macOS-only graphics/compute API.',
  gpuMetalOldMac:
    'macOS 12 (Monterey) or later is required for reliable Metal compute. Update macOS to enable Metal acceleration.',
  gpuMetalApple: 'Apple Silicon: Metal compute is built into macOS and always available.',
  gpuMetalIntel: 'Intel Mac with Metal-capable GPU.',
  gpuMetalUnknown: 'Metal is available on macOS 12+. Compute performance varies by GPU.',
}

/** By the id of the recommendation. */
export const GPU_RECOMMENDATIONS = {
  'cuda-active': 'CUDA is ready. It is the fastest way to run the local language model on this computer.',
  'metal-active': 'Metal is ready. The local language model runs on the graphics of this Mac.',
  'vulkan-active': 'Vulkan is ready. The local language model can use the graphics card.',
  'nvidia-unusable': 'The NVIDIA graphics card cannot be used yet, so the local language model runs on the processor.',
  'amd-no-devices': 'Vulkan does not reach the AMD graphics card, so the local language model runs on the processor.',
  'intel-no-devices': 'Vulkan does not reach the Intel graphics, so the local language model runs on the processor.',
  'cpu-only': 'No graphics card was found that can help. The local language model runs on the processor.',
}

/** By the kind of the action. */
export const GPU_ACTIONS = {
  'install-cuda': "Install NVIDIA's CUDA Toolkit",
  'install-vulkan': 'Install the Vulkan Runtime',
  'update-driver': 'Install the newest driver of the graphics card',
  'use-cloud': 'Let the cloud write summaries and answers',
  'use-smaller-model': 'Use a smaller language model',
}
