/** Records a display in the main process, as on Windows, where a page cannot do it well. The page records the sound. */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { Rectangle } from '@shared/geometry'
import type { NativeChangeFrame, StartedVideoCapture, StartVideoCapture } from '@shared/recordings/screen-session'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import type { ActiveSession } from '../screen/manager'
import {
  buildAvfoundationInputArgs,
  type CaptureInput,
  type CaptureLine,
  resolveCaptureScale,
  type VideoEncoder,
} from './arguments'
import { ChangeSampler } from './change-sampler'
import { FfmpegScreenCapture } from './ffmpeg-screen-capture'
import * as realProbes from './probes'
import {
  type DisplayRegion,
  getWindowPhysicalRect,
  listDisplayRegions,
  parseWindowSourceHwnd,
  pickDisplayForRect,
} from './region'

const log = createLogger('ScreenRecordingManager')

export const DDAGRAB_FIRST_FRAME_TIMEOUT_MS: Milliseconds = 3 * SECOND
const MAX_AUDIO_LEAD: Seconds = 120

interface Needs {
  platform: NodeJS.Platform
  environment: NodeJS.ProcessEnv
  probes?: typeof realProbes
  createCapture?(line: CaptureLine): FfmpegScreenCapture
  measureWindow?: typeof getWindowPhysicalRect
}

interface Target extends DisplayRegion {
  resolvedFrom?: 'window-rect' | 'window-rect-approx' | 'primary'
}

/** What is known of this computer is kept until the application ends. */
export class NativeCaptures {
  readonly #needs: Required<Needs>
  readonly #regions = new WeakMap<ActiveSession, Rectangle>()
  #sampler: { session: ActiveSession; sampler: ChangeSampler } | null = null
  #encoder: VideoEncoder | null = null
  /** Why the graphics card's own pictures are of no use here. */
  #ddagrabProblem: string | null = null

  constructor(needs: Needs) {
    this.#needs = {
      probes: realProbes,
      createCapture: (line) => new FfmpegScreenCapture(line),
      measureWindow: getWindowPhysicalRect,
      ...needs,
    }
  }

  async start(session: ActiveSession, options: StartVideoCapture): Promise<StartedVideoCapture> {
    const { windowFallback, frameRate, resolutionPreset, cursor } = options
    const target = windowFallback
      ? await this.#findWindowDisplay(windowFallback.sourceId)
      : findDisplay(options.displayId)
    if (!target) return { ok: false, error: 'There is no display to record' }
    const line = {
      size: target.region,
      outputPath: join(session.folder, 'recording-native.mp4'),
      frameRate,
      resolution: resolutionPreset,
      cursor,
      encoder: await this.#resolveEncoder(),
    }
    const { capture, backend } = await this.#startCapture(line, target)
    if (!(await capture.waitForCaptureEvidence())) {
      await rm(line.outputPath, { force: true })
      return { ok: false, error: capture.failure || 'The display could not be recorded' }
    }
    const audioSeekSec = windowFallback && measureAudioLead(windowFallback.audioStartEpochMs)
    if (session.ended) {
      await capture.abort('the recording ended meanwhile')
      return { ok: false, error: 'The recording has ended' }
    }
    this.#regions.set(session, target.region)
    session.nativeCapture = {
      videoPath: line.outputPath,
      stop: async () => {
        this.#stopSampler(session)
        return { videoPath: await capture.stop(), audioSeekSec }
      },
    }
    return {
      ok: true,
      captureBackend: backend,
      captureHeight: resolveCaptureScale(target.region.height, resolutionPreset).outputHeight,
      ...(windowFallback && {
        fallbackDisplayId: target.display.id,
        fallbackDisplayLabel: `DISPLAY ${listDisplayRegions().findIndex(({ display }) => display.id === target.display.id) + 1}`,
        fallbackDisplayResolvedFrom: target.resolvedFrom,
      }),
    }
  }

  /** The part of the screen that the session records. */
  regionOf(session: ActiveSession): Rectangle | null {
    return this.#regions.get(session) ?? null
  }

  sampleChange(session: ActiveSession): NativeChangeFrame {
    const region = this.regionOf(session)
    if (!region || session.ended) return { ok: false, error: 'recording region unknown' }
    if (this.#sampler?.session !== session) {
      this.#sampler?.sampler.stop()
      this.#sampler = { session, sampler: new ChangeSampler(region) }
    }
    return this.#sampler.sampler.sample()
  }

  #stopSampler(session: ActiveSession): void {
    if (this.#sampler?.session !== session) return
    this.#sampler.sampler.stop()
    this.#sampler = null
  }

  async #startCapture(line: Omit<CaptureLine, 'input'>, target: Target) {
    const { platform, createCapture, probes } = this.#needs
    if (platform === 'darwin') {
      const args = buildAvfoundationInputArgs(await probes.detectAvfoundationScreenIndex(), line.cursor)
      return { capture: createCapture({ ...line, input: { backend: 'other', args } }), backend: 'avfoundation' }
    }
    const gdigrab: CaptureInput = { backend: 'gdigrab', region: target.region }
    if (await this.#canUseDdagrab(target)) {
      const capture = createCapture({ ...line, input: { backend: 'ddagrab' } })
      if (await capture.waitForFirstFrame(DDAGRAB_FIRST_FRAME_TIMEOUT_MS)) return { capture, backend: 'ddagrab' }
      this.#ddagrabProblem = 'no frame arrived'
      await capture.abort(this.#ddagrabProblem)
      leaveBreadcrumb('ddagrab stalled', { reason: this.#ddagrabProblem }, 'warning')
    }
    return { capture: createCapture({ ...line, input: gdigrab }), backend: 'gdigrab' }
  }

  /** ffmpeg opens the first display, whichever that is, so it must be the only one of the wanted size. */
  async #canUseDdagrab({ region }: Target): Promise<boolean> {
    if (!isDdagrabOptedIn(this.#needs.environment)) return false
    const reason = await this.#findDdagrabProblem(region)
    if (reason) leaveBreadcrumb('ddagrab not used', { reason })
    return reason === null
  }

  async #findDdagrabProblem({ width, height }: Rectangle): Promise<string | null> {
    if (this.#ddagrabProblem) return this.#ddagrabProblem
    const probe = await this.#needs.probes.probeDdagrabCapture()
    if (!probe.ok) {
      this.#ddagrabProblem = `the init probe failed: ${probe.failure}`
      return this.#ddagrabProblem
    }
    if (probe.width !== width || probe.height !== height) {
      return `the first output is ${probe.width}x${probe.height}, the display ${width}x${height}`
    }
    const same = listDisplayRegions().filter(({ region }) => region.width === width && region.height === height)
    return same.length > 1 ? `${same.length} displays share ${width}x${height}` : null
  }

  async #resolveEncoder(): Promise<VideoEncoder> {
    if (this.#encoder) return this.#encoder
    const { encoder, failure, detail } = await this.#needs.probes.probeNvencEncoder()
    this.#encoder = encoder
    if (!failure) log.info(`Video encoder resolved: ${encoder} (init probe passed)`)
    else log.warn(`Video encoder resolved: ${encoder} (nvenc unavailable: ${failure}${detail ? ` -- ${detail}` : ''})`)
    // Our own arguments are wrong then; the other failures only say that there is no such card.
    if (failure === 'argument-rejected') {
      const message = 'nvenc probe rejected at ARGUMENT PARSE (probe/build arg mismatch, not a driver failure)'
      leaveBreadcrumb(message, { detail }, 'warning')
    }
    return encoder
  }

  async #findWindowDisplay(sourceId: string): Promise<Target | null> {
    const hwnd = parseWindowSourceHwnd(sourceId)
    const rect = hwnd && (await this.#needs.measureWindow(hwnd))
    const found = rect && pickDisplayForRect(rect, listDisplayRegions())
    if (found) return { ...found, resolvedFrom: found.match === 'contains' ? 'window-rect' : 'window-rect-approx' }
    const primary = findDisplay(getShell().displays.primary().id)
    return primary && { ...primary, resolvedFrom: 'primary' }
  }
}

export function isDdagrabOptedIn({ QUORVEL_ENABLE_DDAGRAB: value = '' }: NodeJS.ProcessEnv): boolean {
  return ['1', 'true', 'yes', 'on'].includes(value.trim().toLowerCase())
}

function findDisplay(displayId: string): Target | null {
  const displays = listDisplayRegions()
  const primaryId = getShell().displays.primary().id
  const withId = (id: string) => displays.find(({ display }) => display.id === id)
  return withId(displayId) ?? withId(primaryId) ?? null
}

/** How much of the sound was recorded before there was a picture. */
function measureAudioLead(startedAt: Milliseconds | undefined): Seconds | undefined {
  if (!startedAt) return undefined
  const measuredSec = (Date.now() - startedAt) / SECOND
  if (measuredSec > 0 && measuredSec < MAX_AUDIO_LEAD) return measuredSec
  log.warn(`the sound began ${measuredSec.toFixed(1)}s before the picture, which cannot be; it is joined as it is`)
  leaveBreadcrumb('window-fallback audio lead implausible; mux offset skipped', { measuredSec }, 'warning')
  return undefined
}

function leaveBreadcrumb(message: string, data: Record<string, unknown>, level: 'info' | 'warning' = 'info'): void {
  addBreadcrumb({ category: 'recording', level, message, data })
}

export function describeFailure(error: unknown): { ok: false; error: string } {
  return { ok: false, error: errorMessage(error) }
}
