import type { Rectangle } from '@shared/geometry'
import type { FrameReading } from './browser-frame'

type ShapeChange =
  'move' | 'resize' | 'minimize' | 'restore' | 'maximize' | 'unmaximize' | 'enter-full-screen' | 'leave-full-screen'

/** The last known place and state of a window. */
export class WindowShape {
  normalBounds: Rectangle
  isMinimized = false
  isMaximized = false
  isFullScreen = false

  constructor(public bounds: Rectangle) {
    this.normalBounds = bounds
  }

  /** Takes a reading over and returns what has changed. */
  update({ bounds, state }: FrameReading): ShapeChange[] {
    const changes: ShapeChange[] = []
    const isMinimized = state === 'minimized'
    if (isMinimized !== this.isMinimized) changes.push(isMinimized ? 'minimize' : 'restore')
    this.isMinimized = isMinimized
    if (isMinimized) return changes

    const isFullScreen = state === 'fullscreen'
    const isMaximized = isFullScreen ? this.isMaximized : state === 'maximized'
    if (bounds.x !== this.bounds.x || bounds.y !== this.bounds.y) changes.push('move')
    if (bounds.width !== this.bounds.width || bounds.height !== this.bounds.height) changes.push('resize')
    if (isMaximized !== this.isMaximized) changes.push(isMaximized ? 'maximize' : 'unmaximize')
    if (isFullScreen !== this.isFullScreen) changes.push(isFullScreen ? 'enter-full-screen' : 'leave-full-screen')

    if (state === 'normal') this.normalBounds = bounds
    Object.assign(this, { bounds, isMaximized, isFullScreen })
    return changes
  }
}
