export type Platform = 'win32' | 'darwin' | 'linux'

/** Where the cloud service is. Each is an origin, without a closing slash. */
export interface CloudAddresses {
  /** The REST API under `/api/v1` and the sign-in service under `/auth/v1`: passwords and tokens go only here. */
  apiUrl: string
  /** The pages that open in the person's own browser (sign-up, providers, reset). */
  webUrl: string
}

/** Facts that a page can read at once, without a request. Fixed when the page loads. */
export interface LaunchValues {
  platform: Platform
  appVersion: string
  /** The same across reloads, different after the application was started again. */
  runId: string
  /** When this run of the application started, in ms since the epoch. */
  startedAt: number
  /** Language tags, the most wanted first. */
  systemLanguages: string[]
  cloud: CloudAddresses
  crashReportsEnabled: boolean
  /** False where the system's frame cannot be removed: the page then draws no title bar of its own. */
  isFrameless: boolean
  canStayOnTop: boolean
  /** A small card of the recording floats over other programs, and so is part of the screen. */
  hasOverlays: boolean
  /** Some keys reach us while another program is in front. */
  hasGlobalShortcuts: boolean
}
