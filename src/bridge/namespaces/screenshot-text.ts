import type { IpcResult } from '@shared/results'
import type { Seconds } from '@shared/time/durations'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/screenshot-text'

export interface ScreenshotTextItem {
  screenshotId: string
  status: 'pending' | 'done' | 'failed' | 'gone'
  /** Null until it has been read. */
  text: string | null
}

export interface ScreenshotTexts {
  /** `unavailable`: nothing is being read on this computer. */
  engine: 'ready' | 'unavailable'
  /** In the order of the recording. */
  items: ScreenshotTextItem[]
}

/** A screenshot whose text holds the words that were searched for. */
export interface SlideHit {
  shotKey: string
  /** That of the cloud. Null for a screenshot that is only on this computer. */
  screenshotId: string | null
  atSeconds: Seconds
  /** Of the recording. */
  title: string | null
  excerpt: string
  /** A session is a screen recording that is only on this computer. */
  target: { kind: 'cloud'; transcriptId: string } | { kind: 'session'; sessionId: string }
}

export interface SlideHits {
  /** At most as many as were asked for. */
  hits: SlideHit[]
  total: number
}

/** The screenshots of a recording in the cloud, whose text is to be read on this computer. */
export type ScreenshotRegistration = z.infer<typeof schemas.registration>

/** The text that is seen in screenshots. */
export const screenshotText = {
  register: request<(registration: ScreenshotRegistration) => IpcResult<ScreenshotTexts>>('screenshot-text:register'),
  list: request<(transcriptId: string) => IpcResult<ScreenshotTexts>>('screenshot-text:list'),
  search: request<(query: string, limit?: number) => IpcResult<SlideHits>>('screenshot-text:search'),
}
