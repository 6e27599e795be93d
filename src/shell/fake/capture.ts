import type { CaptureSource, ShellCapture, ShellDisplays, ShellFeature } from '../api'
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
}
