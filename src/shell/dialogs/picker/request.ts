import type { OpenDialogOptions, SaveDialogOptions } from '../../api'

export interface PickerRequest extends Omit<SaveDialogOptions, 'defaultPath'> {
  kind: 'save' | OpenDialogOptions['kind']
  button?: string
  /** A folder that exists. */
  folder: string
  name: string
}

/** The chosen path, null when cancelled, or undefined when this kind of dialog cannot be had here. */
export type PickerAnswer = string | null | undefined
