import type { GpuCaptureHealth } from '@bridge/namespaces/system'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { Platform } from '@shared/launch-values'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { captureConstraints } from '../recorder/quality'
import type { RecordingOptions } from '../recorder/types'

/** `native`: the main process records the picture. `chromium-window`: this page does, with that in reserve. */
type VideoCaptureRoute = 'native' | 'chromium-window' | 'chromium'

/**
 * Where the finished film gets its picture. `page`: from the page's file, which also has the sound. `joined`: from the
 * page's file, and the sound from its own. `native`: from the main process's capture, joined with the sound too.
 */
export type VideoDelivery = 'page' | 'joined' | 'native'

export interface PicturePlan {
  route: VideoCaptureRoute
  delivery: VideoDelivery
  /** Only on macOS, where it decides who encodes. */
  gpu: GpuCaptureHealth | null
}

const GPU_VERDICT_LIMIT_MS: Milliseconds = 2 * SECOND

export function isWindowSource(sourceId: string): boolean {
  return sourceId.startsWith('window:')
}

function decideVideoCaptureRoute(supportsNative: boolean, sourceId: string): VideoCaptureRoute {
  if (!supportsNative) return 'chromium'
  return isWindowSource(sourceId) ? 'chromium-window' : 'native'
}

export async function planPicture(sourceId: string, platform: Platform): Promise<PicturePlan> {
  const supportsNative = platform === 'win32' && (await desktop.recorder.supportsNativeCapture().catch(() => false))
  const route = decideVideoCaptureRoute(supportsNative, sourceId)
  if (route !== 'chromium') return { route, delivery: route === 'native' ? 'native' : 'joined', gpu: null }
  const gpu = platform === 'darwin' ? await readGpuVerdict() : null
  return { route, delivery: gpu?.healthy === false ? 'joined' : 'page', gpu }
}

/** Null when the main process is to record the picture. Rejects when nothing can. */
export async function openDisplay({ route }: PicturePlan, options: RecordingOptions): Promise<MediaStream | null> {
  if (route === 'native') return null
  try {
    return await requestDisplay(options, captureConstraints(options))
  } catch (error) {
    if (route === 'chromium') throw error
    console.warn('[ScreenRecorder] the window could not be captured; recording its display:', error)
    return null
  }
}

/** Null when it does not come in time: the encoded picture is looked at anyway. */
function readGpuVerdict(): Promise<GpuCaptureHealth | null> {
  const verdict = desktop.system.getGpuCaptureHealth().catch(logFailure('[ScreenRecorder] GPU verdict failed:'))
  return Promise.race([verdict, delay(GPU_VERDICT_LIMIT_MS).then(() => null)])
}

/** The browser sends no pictures of a screen on which nothing moves, and a recorder writes no sound without any. */
const LEAST_FRAME_RATE = 5

/**
 * The picture of a screen or window that the person picked before. It has no sound: that comes from
 * `acquireSystemAudio`. Rejects with `NotAllowedError` when the request is refused, and with `NotFoundError` when the
 * window or screen has gone.
 */
async function requestDisplay(
  { sourceId, displayId }: Pick<RecordingOptions, 'sourceId' | 'displayId'>,
  constraints: MediaTrackConstraints = {},
): Promise<MediaStream> {
  const isThere = await desktop.recorder.prepareCapture(sourceId, displayId)
  if (!isThere) throw new DOMException(`${sourceId} has gone`, 'NotFoundError')
  const stream = await navigator.mediaDevices.getDisplayMedia({ video: constraints, audio: false })
  const [track] = stream.getVideoTracks()
  if (!track) throw new Error(`The capture of ${sourceId} has no picture`)
  // The request itself may name no minimum.
  const frameRate = { ...Object(constraints.frameRate), min: LEAST_FRAME_RATE }
  await track.applyConstraints({ ...constraints, frameRate }).catch((error) => {
    console.warn('[ScreenRecorder] a still screen may send no pictures:', error)
  })
  return stream
}
