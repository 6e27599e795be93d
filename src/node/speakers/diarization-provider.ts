import type { DiarizeProgress } from '@shared/speakers/progress'
import type { Seconds } from '@shared/time/durations'

/** One speaker turn. Speakers are `SPEAKER_00`, `SPEAKER_01` … in the order in which they are first heard. */
export interface DiarizationInterval {
  start: Seconds
  end: Seconds
  speaker: string
}

/** Absolute paths of the two model files. */
export interface DiarizationModelPaths {
  segmentation: string
  embedding: string
}

export interface DiarizeOptions {
  /** A count that the person gave. Ignored unless it is 1 to 20. */
  numSpeakers?: number
  /** An upper bound, such as the number of attendees. */
  maxSpeakers?: number
  onProgress?: (progress: DiarizeProgress) => void
  signal?: AbortSignal
}

/** Finds who spoke when. */
export interface DiarizationProvider {
  /** Takes the paths or their JSON text. No work starts. */
  load(models: DiarizationModelPaths | string): Promise<void>
  /** The audio is a 16 kHz mono 16-bit WAV file. Rejects with `CANCELLED` after an abort or `unload`. */
  diarize(audioPath: string, options?: DiarizeOptions): Promise<DiarizationInterval[]>
  /** Also ends work that still runs, and resolves when its processes are gone. */
  unload(): Promise<void>
}
