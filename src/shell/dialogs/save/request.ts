import type { SaveDialogOptions } from '../../api'

export interface SaveRequest extends Omit<SaveDialogOptions, 'defaultPath'> {
  /** A folder that exists. */
  folder: string
  name: string
}

/** The chosen path, null when cancelled, or undefined when this kind of dialog cannot be had here. */
export type SaveAnswer = string | null | undefined
