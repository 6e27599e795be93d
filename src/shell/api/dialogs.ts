import type { ShellWindow } from './windows'

export interface MessageBoxOptions {
  type: 'info' | 'warning' | 'error' | 'question'
  title: string
  message: string
  detail?: string
  buttons: string[]
  defaultId?: number
  /** The result of Escape and of closing the box; by default the last button. */
  cancelId?: number
  parent?: ShellWindow
}

export interface SaveDialogOptions {
  title: string
  defaultPath?: string
  filters: { name: string; extensions: string[] }[]
  parent?: ShellWindow
}

export interface OpenDialogOptions {
  title: string
  kind: 'file' | 'folder'
  /** Of the button that chooses. The programs of some systems keep their own word. */
  button?: string
  parent?: ShellWindow
}

export interface ShellDialogs {
  /** Returns the index of the chosen button. */
  showMessageBox(options: MessageBoxOptions): Promise<number>
  /** Null when cancelled. A missing extension is added before the dialog asks about replacing a file. */
  showSaveDialog(options: SaveDialogOptions): Promise<string | null>
  /** Null when cancelled. A file exists; a folder may be a new one inside a folder that exists. */
  showOpenDialog(options: OpenDialogOptions): Promise<string | null>
}
