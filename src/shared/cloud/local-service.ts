/** What the service reports, beside its addresses, when it found its store damaged and rebuilt it. */
export interface StoreRepair {
  /** False when rows were, or may have been, lost. */
  isComplete: boolean
}

/** What the service reports as its `failure` when a newer version has changed its store. Then no start can succeed. */
export const NEWER_DATA = 'NEWER_DATA'

/** In the service's data folder. The application writes it, so that no model is downloaded twice. */
export const INSTALLED_MODELS_FILE = 'installed-models.json'

/** Paths of files. The service takes one that does not exist as not installed. */
export interface InstalledModels {
  languageModel: string | null
  /** What a person can choose in its place. */
  otherLanguageModels: string[]
  /** The best one. */
  speechModel: string | null
  whisperServer: string | null
  speakerModels: { segmentation: string; embedding: string } | null
  /** The one that stored voices are compared with. */
  voiceModel: string | null
  /** A path, or a command that the system looks up. */
  ffmpeg: string
  /** yt-dlp. Without it the service takes the system's. */
  linkDownloader: string | null
}
