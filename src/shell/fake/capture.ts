/*
 * Offers displays and listed windows as capture sources without recording a screen. Windows are
 * set by the test, and borders are kept so that a test can see what was shown and whether it was
 * removed.
 */
import { Emitter } from '@shared/events'
import type { Size } from '@shared/geometry'
import type {
  Bitmap,
  CaptureBorder,
  CaptureSource,
  CaptureWindowState,
  ShellCapture,
  ShellDisplays,
  ShellFeature,
} from '../api'
import { type ListedWindow, toCaptureSources } from '../capture/sources'

class FakeBorder extends Emitter<{ 'window-state': [state: CaptureWindowState] }> implements CaptureBorder {
  isRemoved = false

  constructor(readonly source: CaptureSource) {
    super()
  }

  remove(): void {
    // Only marks the border, which stays in the list of those shown.
    this.isRemoved = true
  }
}

export class FakeCapture implements ShellCapture {
  /** The windows on the desktop, the topmost first. */
  windows: ListedWindow[] = []
  /** Every border that was ever shown. */
  readonly borders: FakeBorder[] = []

  constructor(
    private readonly displays: ShellDisplays,
    private readonly features: Set<ShellFeature>,
  ) {}

  async listSources({ withWindows } = { withWindows: true }): Promise<CaptureSource[]> {
    // The features are looked up at each call, so a test can withdraw window sources midway.
    // Displays are listed either way.
    const knowsWindows = withWindows && this.features.has('window-sources')
    return toCaptureSources(this.displays.all(), knowsWindows ? this.windows : [])
  }

  showBorder(source: CaptureSource): FakeBorder {
    const border = new FakeBorder(source)
    this.borders.push(border)
    return border
  }

  /** Black. */
  async takeThumbnails(sources: CaptureSource[], { width, height }: Size): Promise<(Bitmap | null)[]> {
    // One bitmap for each source, in the same order. A pixel takes four bytes, so 320 by 180 needs
    // 230400.
    return sources.map(() => ({ width, height, scale: 1, pixels: new Uint8Array(width * height * 4) }))
  }
}
