import type { Size } from '@shared/geometry'
import type { Bitmap, CaptureSource, ShellCapture, ShellDisplays, ShellFeature } from '../api'
import { type ListedWindow, toCaptureSources } from '../capture/sources'

export class FakeCapture implements ShellCapture {
  /** The windows on the desktop, the topmost first. */
  windows: ListedWindow[] = []

  constructor(
    private readonly displays: ShellDisplays,
    private readonly features: Set<ShellFeature>,
  ) {}

  async listSources(): Promise<CaptureSource[]> {
    return toCaptureSources(this.displays.all(), this.features.has('window-sources') ? this.windows : [])
  }

  /** Black. */
  async takeThumbnails(sources: CaptureSource[], { width, height }: Size): Promise<(Bitmap | null)[]> {
    return sources.map(() => ({ width, height, scale: 1, pixels: new Uint8Array(width * height * 4) }))
  }
}
