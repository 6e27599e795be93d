/** What this computer's ffmpeg can record and encode with. */
import { resolveFfmpegPath } from '@main/programs/ffmpeg-path'
import { runProgram } from '@node/processes/run'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { Size } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import { buildDdagrabInputArgs, buildEncoderOutputArgs, type VideoEncoder } from './arguments'
import {
  classifyNvencProbeStderr,
  lastLines,
  type NvencFailure,
  parseAvfoundationScreenIndex,
  parseDdagrabSize,
} from './output'

const NVENC_TIMEOUT_MS = 8 * SECOND
const DEVICES_TIMEOUT_MS = 10 * SECOND
const DDAGRAB_TIMEOUT_MS = 5 * SECOND

const NO_SCREEN_DEVICE =
  'No avfoundation "Capture screen" device found. Grant Screen Recording permission to Quorvel in System Settings > Privacy & Security > Screen Recording, then fully quit and relaunch.'

interface NvencProbeResult {
  encoder: VideoEncoder
  failure: NvencFailure | null
  detail: string | null
}

type DdagrabProbeResult = ({ ok: true } & Size) | { ok: false; failure: string }

/** Encodes a few frames for real: a build can list the encoder and still fail to open it. Never rejects. */
export async function probeNvencEncoder(run = runProgram): Promise<NvencProbeResult> {
  const source = ['-hide_banner', '-f', 'lavfi', '-i', 'testsrc=size=320x240:rate=30:duration=0.1', '-frames:v', '3']
  const args = [...source, ...buildEncoderOutputArgs('h264_nvenc', 'veryfast', 23), '-f', 'null', '-']
  try {
    const { exitCode, stderr } = await run(resolveFfmpegPath(), args, { timeoutMs: NVENC_TIMEOUT_MS })
    return exitCode === 0
      ? { encoder: 'h264_nvenc', failure: null, detail: null }
      : { encoder: 'libx264', failure: classifyNvencProbeStderr(stderr), detail: lastLines(stderr) }
  } catch (error) {
    const isLate = errorCode(error) === 'TIMEOUT'
    const detail = isLate ? `probe timed out after ${NVENC_TIMEOUT_MS}ms` : errorMessage(error)
    return { encoder: 'libx264', failure: 'probe-error', detail }
  }
}

/** Opens the first display on the graphics card. A still screen may give no frame for long, so none is waited for. */
export async function probeDdagrabCapture(run = runProgram): Promise<DdagrabProbeResult> {
  const opened = new AbortController()
  let output = ''
  const args = ['-hide_banner', '-loglevel', 'verbose', ...buildDdagrabInputArgs(30, false), '-f', 'null', '-']
  const ended = await run(resolveFfmpegPath(), args, {
    timeoutMs: DDAGRAB_TIMEOUT_MS,
    graceMs: 0,
    signal: opened.signal,
    onErrorOutput(text) {
      output += text
      if (parseDdagrabSize(output)) opened.abort()
    },
  }).then(
    ({ exitCode }) => `ffmpeg ended with code ${exitCode}`,
    (error: unknown) => errorMessage(error),
  )
  const size = parseDdagrabSize(output)
  return size ? { ok: true, ...size } : { ok: false, failure: lastLines(output) || ended }
}

/** Rejects when macOS lists no screen, as it does without the permission. */
export async function detectAvfoundationScreenIndex(run = runProgram): Promise<number> {
  const args = ['-hide_banner', '-f', 'avfoundation', '-list_devices', 'true', '-i', '']
  const { stderr } = await run(resolveFfmpegPath(), args, { timeoutMs: DEVICES_TIMEOUT_MS })
  const index = parseAvfoundationScreenIndex(stderr)
  if (index === null) throw new AppError('NO_SCREEN', NO_SCREEN_DEVICE)
  return index
}
