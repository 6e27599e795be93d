/** What the service reports, beside its addresses, when it found its store damaged and rebuilt it. */
export interface StoreRepair {
  /** False when rows were, or may have been, lost. */
  isComplete: boolean
}

/** In the service's data folder. The application writes it, so that no model is downloaded twice. */
export const INSTALLED_MODELS_FILE = 'installed-models.json'

export interface InstalledModels {
  /** The path of a GGUF file. */
  languageModel: string | null
}
