import { push, request } from '../../operations'

export interface ModelsFolderInfo {
  dir: string
  defaultDir: string
  isDefault: boolean
  available: boolean
  /** Of the ready models in `dir`. */
  usedBytes: number
  freeBytes: number | null
  /** Models outside `dir`; `reachable` counts those whose file is there now. */
  elsewhere: { count: number; bytes: number; reachable: number }
  unavailableCount: number
  moving: ModelsFolderMoveProgress | null
}

/** The first five pass by waiting. */
export type ModelsFolderRefusal =
  'downloading' | 'working' | 'model_in_use' | 'moving' | 'not_enough_space' | 'not_writable' | 'same_folder'

export type ModelsFolderMoveStart = { ok: true } | { ok: false; refusal: ModelsFolderRefusal }

/** The bytes are those of the whole move. Files that are linked instead of copied do not count. */
export interface ModelsFolderMoveProgress {
  modelId: string
  phase: 'copying' | 'checking'
  movedBytes: number
  totalBytes: number
}

export interface ModelsFolderMoveDone {
  outcome: 'done' | 'cancelled' | 'failed'
  moved: number
  remaining: number
  failedModelId?: string
}

export const offlineModelsFolder = {
  describe: request<() => ModelsFolderInfo>('offline:models-folder:describe'),
  /** Shows the folder picker; null when it was dismissed. */
  chooseAndMove: request<() => ModelsFolderMoveStart | null>('offline:models-folder:choose-and-move'),
  /** Moves the models that lie elsewhere into the current folder. */
  finishMove: request<() => ModelsFolderMoveStart>('offline:models-folder:finish-move'),
  cancelMove: request<() => boolean>('offline:models-folder:cancel-move'),
  useDefault: request<() => ModelsFolderMoveStart>('offline:models-folder:use-default'),
  onProgress: push.disposer<[progress: ModelsFolderMoveProgress]>('offline:models-folder:progress'),
  onDone: push.disposer<[done: ModelsFolderMoveDone]>('offline:models-folder:done'),
}
