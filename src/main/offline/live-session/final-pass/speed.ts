/** How fast this computer decodes a saved recording: a guess at first, then what it has measured. */
import { getSetting } from '@main/database/settings'
import { changeSetting } from '@main/settings'
import { isRecord, parseJson } from '@shared/json'
import { LOCAL_PACE_SETTING_KEY, parseLocalPace, trustedSpeed } from '@shared/models/local-pace'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

const SETTING_KEY = 'final_transcript_pass_speed'

/** A measurement over this much audio counts as much as what was known before. */
const EVEN_WEIGHT_AUDIO_SEC = 60

export interface PassSpeed {
  audioSecPerSec: number
  /** The cost of starting one decode. */
  overheadMs: Milliseconds
}

/** By `gpu:` or `cpu:` and the model id. */
type LearnedSpeeds = Record<string, number>

type SizeClass = 'small' | 'medium' | 'large'

const DEFAULT_PASS_SPEEDS: Record<'gpu' | 'cpu', Record<SizeClass, PassSpeed>> = {
  gpu: {
    small: { audioSecPerSec: 30, overheadMs: 1500 },
    medium: { audioSecPerSec: 20, overheadMs: 2500 },
    large: { audioSecPerSec: 8, overheadMs: 4000 },
  },
  cpu: {
    small: { audioSecPerSec: 5, overheadMs: 1500 },
    medium: { audioSecPerSec: 1.5, overheadMs: 5000 },
    large: { audioSecPerSec: 0.8, overheadMs: 8000 },
  },
}

function modelSizeClass(modelId: string): SizeClass {
  if (/tiny|base|small/.test(modelId)) return 'small'
  return /large(?!.*turbo)/.test(modelId) ? 'large' : 'medium'
}

function resolvePassSpeed(modelId: string, gpu: boolean, learned?: number | null): PassSpeed {
  const guess = DEFAULT_PASS_SPEEDS[gpu ? 'gpu' : 'cpu'][modelSizeClass(modelId)]
  return { ...guess, audioSecPerSec: isSpeed(learned) ? learned : guess.audioSecPerSec }
}

/** Without an earlier pass it goes by the files transcribed here, whose pace includes finding the speakers. */
export function passSpeedOnThisComputer(modelId: string, gpu: boolean, learned: LearnedSpeeds): PassSpeed {
  const ofFiles = trustedSpeed(parseLocalPace(getSetting(LOCAL_PACE_SETTING_KEY)))
  return resolvePassSpeed(modelId, gpu, learned[keyOf(modelId, gpu)] ?? ofFiles)
}

export function readLearnedSpeeds(): LearnedSpeeds {
  const stored = parseJson(getSetting(SETTING_KEY))
  const entries = Object.entries(isRecord(stored) ? stored : {})
  return Object.fromEntries(entries.filter((entry): entry is [string, number] => isSpeed(entry[1])))
}

/** Weighs by the audio decoded, so that one short recording on a busy computer does not decide the next plans. */
export function learnPassSpeed(modelId: string, gpu: boolean, audioSec: Seconds, workMs: Milliseconds): void {
  const measured = audioSec / (workMs / SECOND)
  if (!isSpeed(measured)) return
  const learned = readLearnedSpeeds()
  const known = passSpeedOnThisComputer(modelId, gpu, learned).audioSecPerSec
  const speed = (known * EVEN_WEIGHT_AUDIO_SEC + measured * audioSec) / (EVEN_WEIGHT_AUDIO_SEC + audioSec)
  changeSetting(SETTING_KEY, JSON.stringify({ ...learned, [keyOf(modelId, gpu)]: Number(speed.toPrecision(3)) }))
}

function keyOf(modelId: string, gpu: boolean): string {
  return `${gpu ? 'gpu' : 'cpu'}:${modelId}`
}

function isSpeed(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}
