/** Records a display in the main process, as on Windows, where a page cannot do it well. The page records the sound. */
import { rm } from 'node:fs/promises'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { showNotification } from '@main/notifications'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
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
import { NativePicture } from './native-picture'
import * as realProbes from './probes'
import {
  type DisplayRegion,
  getWindowPhysicalRect,
  listDisplayRegions,
  parseWindowSourceHwnd,
  pickDisplayForRect,
} from './region'

const log = createLogger('ScreenRecordingManager')

const DDAGRAB_FIRST_FRAME_TIMEOUT_MS: Milliseconds = 3 * SECOND
const START_TIMEOUT_MS: Milliseconds = 20 * SECOND
const MAX_AUDIO_LEAD: Seconds = 120

interface Needs {
  platform: NodeJS.Platform
  environment: NodeJS.ProcessEnv
  /** The picture is in another file now. */
  storePicture(session: ActiveSession): void
  probes?: typeof realProbes
  createCapture?(line: CaptureLine): FfmpegScreenCapture
  measureWindow?: typeof getWindowPhysicalRect
}

/**
 * For a window, this tells whether its display contains it, is only the closest match, or is the
 * primary one for want of any match. A display asked for by its id leaves it out.
 */
interface Target extends DisplayRegion {
  resolvedFrom?: 'window-rect' | 'window-rect-approx' | 'primary'
}

/** What is known of this computer is kept until the application ends. */
export class NativeCaptures {
  readonly #needs: Required<Needs>
  /**
   * The keys are weak, so nothing has to be removed when a recording ends. A region can therefore
   * still be found for a session that is over.
   */
  readonly #recordings = new WeakMap<ActiveSession, { picture: NativePicture; region: Rectangle }>()
  /**
   * One at most, for the session that asked last.
   */
  #sampler: { session: ActiveSession; sampler: ChangeSampler } | null = null
  #encoder: VideoEncoder | null = null
  /** Why the graphics card's own pictures are of no use here. */
  #ddagrabProblem: string | null = null

  constructor(needs: Needs) {
    // What the caller gives comes last and replaces the defaults. A key that is present but
    // undefined would replace them too.
    this.#needs = {
      probes: realProbes,
      createCapture: (line) => new FfmpegScreenCapture(line),
      measureWindow: getWindowPhysicalRect,
      ...needs,
    }
  }

  /**
   * Finds the display, settles the encoder and then lets the picture begin its first capture. The
   * session gets its `nativeCapture` only after that has worked, so a failed start leaves none
   * behind. A display that is gone is answered with `ok: false`, while other failures reject.
   */
  async start(session: ActiveSession, options: StartVideoCapture): Promise<StartedVideoCapture> {
    const { windowFallback, frameRate, resolutionPreset, cursor, audioStartEpochMs } = options
    const target = windowFallback
      ? await this.#findWindowDisplay(windowFallback.sourceId)
      : findDisplay(options.displayId)
    if (!target) return { ok: false, error: FAILURE_SENTENCES.screenGone }
    const line = { size: target.region, frameRate, resolution: resolutionPreset, cursor }
    const encoder = await this.#resolveEncoder()
    let captureBackend = ''
    // Makes a new ffmpeg for each path, because a capture is never started again. Display and
    // encoder stay as found above, but the backend is chosen anew each time.
    const begin = async (outputPath: string) => {
      const { capture, backend } = await this.#startCapture({ ...line, encoder, outputPath }, target)
      captureBackend = backend
      await waitUntilItRecords(capture, session, outputPath)
      return capture
    }
    const picture = new NativePicture(session.folder, begin, {
      onMoved: () => this.#needs.storePicture(session),
      onLost: () => showNotification(mainText('screenPictureLostTitle'), mainText('screenPictureLostMessage')),
    })
    await picture.record(audioStartEpochMs ?? Date.now())
    this.#recordings.set(session, { picture, region: target.region })
    session.nativeCapture = {
      displayId: target.display.id,
      // Read from the picture at each access, since its file can change after the start.
      get videoPath() {
        return picture.videoPath
      },
      // Without a start time for the sound, the picture was given the present moment instead, and
      // a lead measured from that would mean nothing.
      get audioLead() {
        return audioStartEpochMs === undefined ? null : plausibleLead(picture.audioLead)
      },
      // The sampler has an ffmpeg of its own, which would go on grabbing the display until its
      // idle time is over.
      stop: () => {
        this.#stopSampler(session)
        return picture.stop()
      },
    }
    this.#needs.storePicture(session)
    // The height is that of the film: '1080p' on a display 1440 high gives 1080, '4k' leaves it at
    // 1440. The label counts from one in the order of the listed displays.
    return {
      ok: true,
      captureBackend,
      startedAtEpochMs: picture.startedAt,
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
    return this.#recordings.get(session)?.region ?? null
  }

  /**
   * Without a recording for the session, pausing and resuming do nothing.
   */
  async pause(session: ActiveSession): Promise<void> {
    await this.#recordings.get(session)?.picture.pause()
  }

  async resume(session: ActiveSession, audioStartEpochMs: Milliseconds): Promise<void> {
    await this.#recordings.get(session)?.picture.record(audioStartEpochMs)
  }

  /**
   * The first call starts a sampler, and a call for another session replaces it. The check for an
   * ended session matters because its region is still known, and a late call would start ffmpeg
   * again.
   */
  sampleChange(session: ActiveSession): NativeChangeFrame {
    const region = this.regionOf(session)
    if (!region || session.ended) return { ok: false, error: 'recording region unknown' }
    if (this.#sampler?.session !== session) {
      this.#sampler?.sampler.stop()
      this.#sampler = { session, sampler: new ChangeSampler(region) }
    }
    const sample = this.#sampler.sampler.sample()
    if (sample.ok || sample.pending) return sample
    // It was idle, or Windows is locked. The next call starts another one.
    this.#stopSampler(session)
    // Marked as pending because the failure is not final.
    return { ...sample, pending: true }
  }

  #stopSampler(session: ActiveSession): void {
    // By now the sampler may serve another session, which must keep it.
    if (this.#sampler?.session !== session) return
    this.#sampler.sampler.stop()
    this.#sampler = null
  }

  /**
   * Gives the capture together with the name of its backend. Outside macOS gdigrab is what remains
   * when ddagrab may not be used or brings no frame.
   */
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
      // Remembered, so that later recordings do not wait three seconds for nothing. The abort has
      // to come before gdigrab starts, because both write to the same path.
      this.#ddagrabProblem = 'no frame arrived'
      await capture.abort(this.#ddagrabProblem)
      leaveBreadcrumb('ddagrab stalled', { reason: this.#ddagrabProblem }, 'warning')
    }
    return { capture: createCapture({ ...line, input: gdigrab }), backend: 'gdigrab' }
  }

  /** ffmpeg opens the first display, whichever that is, so it must be the only one of the wanted size. */
  async #canUseDdagrab({ region }: Target): Promise<boolean> {
    // Comes first, so that no probe runs and no breadcrumb is left unless ddagrab was asked for.
    if (!isDdagrabOptedIn(this.#needs.environment)) return false
    const reason = await this.#findDdagrabProblem(region)
    if (reason) leaveBreadcrumb('ddagrab not used', { reason })
    return reason === null
  }

  /**
   * Null when nothing speaks against it. A failed probe holds for the whole computer and is
   * remembered. The two reasons about sizes depend on the display, so they are worked out for each
   * capture.
   */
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
    // The list includes the wanted display itself, so one match is fine. With two of 1920x1080,
    // the size cannot tell which of them ffmpeg would open.
    const same = listDisplayRegions().filter(({ region }) => region.width === width && region.height === height)
    return same.length > 1 ? `${same.length} displays share ${width}x${height}` : null
  }

  async #resolveEncoder(): Promise<VideoEncoder> {
    if (this.#encoder) return this.#encoder
    const { encoder, failure, detail } = await this.#needs.probes.probeNvencEncoder()
    // Kept after a failed probe too, so the probe is not repeated for later recordings.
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

  /**
   * Goes from the window's handle to its rectangle and on to a display. If any of these steps
   * finds nothing, the primary display is taken, and `resolvedFrom` tells the caller so.
   */
  async #findWindowDisplay(sourceId: string): Promise<Target | null> {
    const hwnd = parseWindowSourceHwnd(sourceId)
    const rect = hwnd && (await this.#needs.measureWindow(hwnd))
    const found = rect && pickDisplayForRect(rect, listDisplayRegions())
    if (found) return { ...found, resolvedFrom: found.match === 'contains' ? 'window-rect' : 'window-rect-approx' }
    const primary = findDisplay(getShell().displays.primary().id)
    return primary && { ...primary, resolvedFrom: 'primary' }
  }
}

/**
 * Case and surrounding spaces do not count: " Yes " switches it on, while "2", an empty value or
 * none at all leaves it off.
 */
export function isDdagrabOptedIn({ QUORVEL_ENABLE_DDAGRAB: value = '' }: NodeJS.ProcessEnv): boolean {
  return ['1', 'true', 'yes', 'on'].includes(value.trim().toLowerCase())
}

/**
 * An empty id stands for the primary display, an unknown one gives null.
 */
function findDisplay(displayId: string): Target | null {
  // In place of a screen that was unplugged, nobody has chosen to record another one.
  const wantedId = displayId || getShell().displays.primary().id
  return listDisplayRegions().find(({ display }) => display.id === wantedId) ?? null
}

/** Rejects, with nothing left running, when ffmpeg ends or says nothing. */
async function waitUntilItRecords(capture: FfmpegScreenCapture, session: ActiveSession, path: string): Promise<void> {
  // The session can end during this wait of up to 20 seconds. A capture that does record is then
  // given up as well.
  const isRecording = await capture.waitForCaptureEvidence(START_TIMEOUT_MS)
  if (isRecording && !session.ended) return
  const reason = session.ended ? 'The recording has ended' : 'The display could not be recorded'
  // ffmpeg should be gone before its file is removed, since Windows can refuse to delete a file
  // that is still open.
  await capture.abort(reason)
  await rm(path, { force: true })
  // The last lines from ffmpeg say more than the general reason, which stands in when there are
  // none or when the session has ended.
  throw new AppError('CAPTURE_FAILED', (!session.ended && capture.failure) || reason)
}

/**
 * A lead of 1.5 seconds is returned as it is; 0, -0.3 and 120 all give null.
 */
function plausibleLead(measuredSec: Seconds): Seconds | null {
  if (measuredSec > 0 && measuredSec < MAX_AUDIO_LEAD) return measuredSec
  log.warn(`the sound began ${measuredSec.toFixed(1)}s before the picture, which cannot be; it is joined as it is`)
  leaveBreadcrumb('window-fallback audio lead implausible; mux offset skipped', { measuredSec }, 'warning')
  return null
}

function leaveBreadcrumb(message: string, data: Record<string, unknown>, level: 'info' | 'warning' = 'info'): void {
  addBreadcrumb({ category: 'recording', level, message, data })
}

/**
 * Puts a thrown error into the form in which `start` reports a missing display.
 */
export function describeFailure(error: unknown): { ok: false; error: string } {
  return { ok: false, error: errorMessage(error) }
}
