/** Where the service takes the files that it hands out. */
export interface DownloadSources {
  /** What set-up built: the engine's ZIP, its digest and the Silero files. */
  engineDir?: string
  /** `QUORVEL_MODELS_SOURCE`: files that are served in place of their publishers', by their file names. */
  modelsSource?: string
  /** The origins that are asked for a missing digest and for the newest yt-dlp. Without them nobody is asked. */
  publishers?: { hub: string; github: string }
  /** How long the catalogue waits for a digest that it has just asked for. */
  digestWaitMs?: number
}

export const PUBLISHERS = { hub: 'https://huggingface.co', github: 'https://api.github.com' }
