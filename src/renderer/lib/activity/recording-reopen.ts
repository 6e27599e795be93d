import type { RecordingKind } from '@bridge/namespaces/recording'

/** The way back to a running recording. It never starts one. With `usesPanel` the notes window is asked first. */
export function resolveRecordingReopen(kind: RecordingKind): { navTarget: string; usesPanel: boolean } {
  switch (kind) {
    case 'meeting':
      return { navTarget: '/record?tab=meeting&reattach=1', usesPanel: true }
    case 'live':
      return { navTarget: '/record?tab=live', usesPanel: true }
    case 'screen':
      return { navTarget: '/record?tab=screen', usesPanel: false }
    default:
      return { navTarget: '/record', usesPanel: false }
  }
}
