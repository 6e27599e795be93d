import { useSyncExternalStore } from 'react'

function onResize(listener: () => void) {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

/** Whether the window is lower than `px`. */
export function useShortWindow(px?: number): boolean {
  return useSyncExternalStore(onResize, () => px !== undefined && window.innerHeight < px)
}
