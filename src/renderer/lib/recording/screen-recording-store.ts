import { desktop, logFailure } from '@renderer/lib/desktop'
import type { QualityPreset, ScreenCaptureSource, ScreenshotMeta, SessionData } from '@shared/recordings/screen-session'
import type { Seconds } from '@shared/time/durations'
import { create } from 'zustand'

export type GlobalRecordingMode = 'none' | 'live' | 'meeting' | 'screen'
type ScreenRecordingPhase = 'idle' | 'recording' | 'paused' | 'processing' | 'editing'

export interface ScreenshotItem extends ScreenshotMeta {
  /** The whole picture, of a screenshot that the person took. An automatic one is shown from its file. */
  dataUrl?: string
  thumbUrl?: string
  isCropped?: boolean
  /** Grows when the file gets another picture, so that views load it again. */
  revision?: number
}

export type EditedSession = Omit<SessionData, 'screenshots'>

interface ScreenAudioConfig {
  microphone: boolean
  systemAudio: boolean
  micDeviceId?: string
}

export interface TrimRange {
  start: Seconds
  end: Seconds
}

interface ScreenRecordingFields {
  /** Which capture this window runs. */
  globalRecordingMode: GlobalRecordingMode
  phase: ScreenRecordingPhase
  /** The screen or window that the person picked; a meeting that also records the screen uses it too. */
  selectedSource: ScreenCaptureSource | null
  availableSources: ScreenCaptureSource[]
  audioConfig: ScreenAudioConfig
  qualityPreset: QualityPreset
  duration: Seconds
  /** From 0 to 1. */
  audioLevel: number
  /** Percent. */
  encodingProgress: number
  /** Of the running recording, then of the finished one. */
  screenshots: ScreenshotItem[]
  /** The last finished recording, until the editor is left or the next one starts. */
  session: EditedSession | null
  trimRange: TrimRange | null
  diskSpaceFreeGB: number | null
  diskSpaceLow: boolean
  /** What the running recording records, for the live preview. */
  audioStream: MediaStream | null
}

interface ScreenRecordingState extends ScreenRecordingFields {
  /** Also tells the main process, when the mode changes. */
  setGlobalRecordingMode(mode: GlobalRecordingMode): void
  setPhase(phase: ScreenRecordingPhase): void
  setSelectedSource(source: ScreenCaptureSource | null): void
  setAvailableSources(sources: ScreenCaptureSource[]): void
  setAudioConfig(changes: Partial<ScreenAudioConfig>): void
  /** The screenshots of the session become the store's. */
  setSession(session: SessionData | null): void
  setTrimRange(range: TrimRange | null): void
  setDiskSpace(freeGB: number, isLow: boolean): void
  setDuration(duration: Seconds): void
  setAudioLevel(level: number): void
  setEncodingProgress(percent: number): void
  setAudioStream(stream: MediaStream | null): void
  addScreenshot(screenshot: ScreenshotItem): void
  updateScreenshot(id: string, changes: Partial<ScreenshotItem>): void
  removeScreenshot(id: string): void
  /** What was picked stays. */
  reset(): void
}

const AT_REST = {
  phase: 'idle',
  duration: 0,
  audioLevel: 0,
  encodingProgress: 0,
  screenshots: [],
} satisfies Partial<ScreenRecordingFields>

const INITIAL: ScreenRecordingFields = {
  ...AT_REST,
  globalRecordingMode: 'none',
  selectedSource: null,
  availableSources: [],
  audioConfig: { microphone: true, systemAudio: true },
  qualityPreset: '1080p-30',
  session: null,
  trimRange: null,
  diskSpaceFreeGB: null,
  diskSpaceLow: false,
  audioStream: null,
}

export const useScreenRecordingStore = create<ScreenRecordingState>((set, get) => ({
  ...INITIAL,

  setGlobalRecordingMode(globalRecordingMode) {
    if (globalRecordingMode === get().globalRecordingMode) return
    set({ globalRecordingMode })
    pushGlobalModeToMain(globalRecordingMode).catch(logFailure('[Recording] could not announce the mode:'))
  },

  setPhase: (phase) => set({ phase }),
  setSelectedSource: (selectedSource) => set({ selectedSource }),
  setAvailableSources: (availableSources) => set({ availableSources }),
  setAudioConfig: (changes) => set({ audioConfig: { ...get().audioConfig, ...changes } }),
  setSession(data) {
    if (!data) return set({ session: null })
    const { screenshots, ...session } = data
    set({ session, screenshots: screenshots.map((each) => ({ ...findScreenshot(get(), each.id), ...each })) })
  },
  setTrimRange: (trimRange) => set({ trimRange }),
  setDiskSpace: (diskSpaceFreeGB, diskSpaceLow) => set({ diskSpaceFreeGB, diskSpaceLow }),
  setDuration: (duration) => set({ duration }),
  setAudioLevel: (audioLevel) => set({ audioLevel }),
  setEncodingProgress: (encodingProgress) => set({ encodingProgress }),
  setAudioStream: (audioStream) => set({ audioStream }),
  addScreenshot: (screenshot) => set({ screenshots: [...get().screenshots, screenshot] }),
  updateScreenshot: (id, changes) =>
    set({ screenshots: get().screenshots.map((each) => (each.id === id ? { ...each, ...changes } : each)) }),
  removeScreenshot: (id) => set({ screenshots: get().screenshots.filter((each) => each.id !== id) }),

  reset() {
    get().setGlobalRecordingMode('none')
    set(AT_REST)
  },
}))

export function isCapturingScreen(): boolean {
  const { phase } = useScreenRecordingStore.getState()
  return phase === 'recording' || phase === 'paused'
}

function findScreenshot({ screenshots }: ScreenRecordingFields, id: string): ScreenshotItem | undefined {
  return screenshots.find((each) => each.id === id)
}

async function pushGlobalModeToMain(kind: GlobalRecordingMode): Promise<void> {
  if (kind !== 'none') {
    await desktop.recording.setState({ kind, startedAt: Date.now(), paused: false })
    return
  }
  // The end of this window's recording must not clear the state of the next one, here or in another window.
  const { isOwner } = await desktop.recording.getState()
  const isIdle = useScreenRecordingStore.getState().globalRecordingMode === 'none'
  if (isOwner && isIdle) await desktop.recording.setState({ kind })
}
