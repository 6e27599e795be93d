/** What the cloud service hands out without sign-in: models, the speech engine, and the version of yt-dlp. */

export const DOWNLOADS_PATH = '/api/v1/downloads'

/** Holds `MODEL_MANIFEST_NAME`, and the model files that the service serves itself. */
export const MODELS_PATH = `${DOWNLOADS_PATH}/models`
export const MODEL_MANIFEST_NAME = 'manifest-v6.json'

/** Returns `LatestYtdlp`. */
export const YTDLP_LATEST_PATH = '/api/v1/ytdlp/latest'

export interface LatestYtdlp {
  version: string
}
