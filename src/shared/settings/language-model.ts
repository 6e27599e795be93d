import type { Flag, JsonText, NumberText } from './values'

/** The language model on this computer. */
export interface LanguageModelSettings {
  qwen3_gpu_backend: 'auto' | 'cuda' | 'vulkan' | 'metal' | 'cpu'
  /** The back end of the last load. */
  qwen3_backend_picked: string
  qwen3_gpu_offload: Flag
  qwen3_gpu_layers_auto: Flag
  qwen3_gpu_layers_manual: 'max' | NumberText
  qwen3_use_mmap_auto: Flag
  qwen3_use_mmap_manual: Flag
  qwen3_context_size: 'auto' | NumberText
  qwen3_enrich_deterministic: Flag
  /** 0 or less means never. */
  qwen3_idle_unload_min: NumberText
  qwen3_load_warmup: Flag
  qwen3_warm_at_boot: Flag
  llm_cuda_failure: JsonText
}
