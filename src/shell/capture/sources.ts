import type { CaptureSource, Display } from '../api'

export interface ListedWindow {
  id: number
  title: string
}

export function toCaptureSources(displays: Display[], windows: ListedWindow[]): CaptureSource[] {
  return [
    ...displays.map(({ id }, index) => ({ id: `screen:${index}:0`, name: `Screen ${index + 1}`, displayId: id })),
    ...windows.map(({ id, title }) => ({ id: `window:${id}:0`, name: title, displayId: null })),
  ]
}
