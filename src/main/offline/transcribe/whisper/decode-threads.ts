import type { Hardware } from '@main/offline/hardware/hardware'
import type { TuningResolution } from '@shared/models/tuning'

export type DecodeHardware = Pick<Hardware, 'describeMachine' | 'measureFreeCores' | 'getFreeMemoryBytes'>

/**
 * Divides the cores that other programs leave free among the runs of `whisper-cli` for one file, anew for each run. The
 * speakers are found meanwhile, and count as another program.
 */
export class DecodeThreads {
  /** A number that the person set stays, and beside a graphics card the threads have little to do. */
  readonly areFixed: boolean
  #inUse = 0

  constructor(
    private readonly limit: TuningResolution,
    private readonly hardware: DecodeHardware,
    isOnGraphicsCard = false,
  ) {
    this.areFixed = limit.source === 'manual' || isOnGraphicsCard
  }

  /** Calls `run` with its number of threads, as one of so many that run at the same time. */
  async use<Result>(sideBySide: number, run: (threads: number) => Promise<Result>): Promise<Result> {
    const threads = await this.#choose(sideBySide)
    this.#inUse += threads
    try {
      return await run(threads)
    } finally {
      this.#inUse -= threads
    }
  }

  async #choose(sideBySide: number): Promise<number> {
    const most = this.limit.value
    // As it is while the free cores are counted: others that start with this run must not change it.
    const inUse = this.#inUse
    const available = this.areFixed ? most : inUse + Math.round(await this.hardware.measureFreeCores())
    return Math.max(1, Math.floor(Math.min(most, available) / sideBySide))
  }
}
