import type { ChangeFrame } from '@shared/recordings/screen-session'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { movedTiles, spreadMask, strongTiles, TILE_COUNT } from './tiles'

const MIN_SHOT_SPACING_MS: Milliseconds = 5 * SECOND
/** A twentieth of the picture: a dialog or a new paragraph, not a pointer or a clock. */
const MIN_CHANGED_TILES = Math.ceil(TILE_COUNT / 20)

/** A tile that moved in this share of the latest samples shows a video or a camera. */
const MOTION_WINDOW = 8
const MOVING_SAMPLES = 4

/**
 * `capture`: take a screenshot now. `moving`: the picture has changed, and is still changing. `waiting`: the last
 * screenshot is too fresh.
 */
export type ShotDecision = 'capture' | 'unchanged' | 'moving' | 'waiting'

/** Decides from one small picture a second whether the screen shows something new that has come to rest. */
export class AutoShotDetector {
  #previous: ChangeFrame | null = null
  #shot: { frame: ChangeFrame; time: Milliseconds } | null = null
  /** For each of the latest samples, the tiles that had moved since the one before. */
  #motion: boolean[][] = []

  push(frame: ChangeFrame, time: Milliseconds): ShotDecision {
    const moved = this.#previous ? movedTiles(this.#previous, frame) : []
    this.#previous = frame
    this.#motion = [...this.#motion, moved].slice(-MOTION_WINDOW)

    const videoTiles = spreadMask(this.#findVideoTiles(), 1)
    const isCompared = (tile: number) => !videoTiles[tile]
    const changed = this.#shot
      ? strongTiles(this.#shot.frame, frame, isCompared)
      : videoTiles.map((isVideo) => !isVideo)
    if (count(changed) < MIN_CHANGED_TILES) return 'unchanged'
    if (changed.some((isChanged, tile) => isChanged && moved[tile])) return 'moving'
    return this.#shot && time - this.#shot.time < MIN_SHOT_SPACING_MS ? 'waiting' : 'capture'
  }

  /** Call it with the frame that led to the screenshot, once that is taken. */
  markShot(frame: ChangeFrame, time: Milliseconds): void {
    this.#shot = { frame, time }
  }

  #findVideoTiles(): boolean[] {
    return Array.from({ length: TILE_COUNT }, (_, tile) => {
      return count(this.#motion.map((moved) => moved[tile] ?? false)) >= MOVING_SAMPLES
    })
  }
}

function count(flags: readonly boolean[]): number {
  return flags.filter(Boolean).length
}
